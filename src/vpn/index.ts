import type { GEO_IR } from './iran-ranges'
import type { XRAY } from './xray'
import { announce } from '../core/announce'
import { offer } from '../core/app'
import { late } from '../core/late'
import { NATIVE } from '../core/shell'
import { CLIENT_STATE } from './client-state'
import { connect, disconnect, setSplit, vpnNoServerAnswer } from './connect'
import { diag, engine2, supported } from './engine'
import { xray } from './late-xray'
import { measure, nextFrame } from './measure'
import { countryFlag, vpnBytes, vpnLook, vpnReason, vpnStatusLine } from './status'
import { read, server, splitIran, watch } from './tunnel'

/** Its words come from the shell's own copy of the app, also without a network. */
const trouble = late(() => import('./error-sheet'))

const vpn = {
  /** The page's one door to the shell's tunnel engine. */
  VPN: { supported, engine2, read, watch, diag, splitIran, server, connect, disconnect, setSplit, measure, nextFrame },
  vpnNoServerAnswer,
  vpnStatusLine,
  vpnReason,
  vpnLook,
  vpnBytes,
  countryFlag,
  vpnErrorSheet: trouble.task('vpnErrorSheet'),
}
type Offered = typeof vpn
declare module '../core/app' {
  interface App extends Offered {
    /** Reads share links and builds configurations, once it has loaded. */
    XRAY?: typeof XRAY
    GEO_IR?: typeof GEO_IR
  }
}
offer(vpn)

announce({
  // Only the shell's engine builds its configuration here.
  ...(NATIVE && { late: xray.load }),
  onStart: () => {
    CLIENT_STATE.start()
  },
})
