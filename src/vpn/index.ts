import { offer } from '../core/app'
import { CLIENT_STATE } from './client-state'
import { connect, disconnect, setSplit, vpnNoServerAnswer } from './connect'
import { diag, engine2, supported } from './engine'
import { vpnErrorSheet } from './error-sheet'
import { measure, nextFrame } from './measure'
import { VPN_PHASES, vpnLegacyState, vpnNormalize } from './phases'
import { countryFlag, vpnBytes, vpnLook, vpnStatusLine } from './status'
import { read, server, splitIran, watch } from './tunnel'
import { xrayReady } from './xray-ready'

const vpn = {
  /** The page's one door to the shell's tunnel engine. */
  VPN: { supported, engine2, read, watch, diag, splitIran, server, connect, disconnect, setSplit, measure, nextFrame },
  VPN_PHASES, vpnLegacyState, vpnNormalize, vpnNoServerAnswer,
  vpnStatusLine, vpnLook, vpnBytes, countryFlag, vpnErrorSheet,
  CLIENT_STATE, xrayReady,
}
type Offered = typeof vpn
declare module '../core/app' { interface App extends Offered {} }
offer(vpn)
