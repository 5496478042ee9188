import type { PhonePlugins, ShellBridge } from '../src/core/shell'
import { pluginEvents } from './events'

const events = pluginEvents()

export const lifeMembers: Pick<ShellBridge, 'otaReady' | 'moveToBack' | 'secureOn' | 'secureOff' | 'onScreenshot' | 'vpnCaps' | 'vpnDiag' | 'vpnSupported' | 'vpnPing'> = {
  otaReady: () => { /* this copy of the page stays; nothing to roll back here */ },
  moveToBack: () => true,
  secureOn: () => { /* nobody photographs a simulation */ },
  secureOff: () => { /* as above */ },
  onScreenshot: () => { /* it only stands here */ },
  // A shell without a tunnel engine.
  vpnSupported: () => false,
  vpnPing: () => '{}',
  vpnCaps: () => '{}',
  vpnDiag: () => JSON.stringify({ abi: 'arm64-v8a' }),
}

export const App: PhonePlugins['App'] = { on: events.on }
export const Haptics: PhonePlugins['Haptics'] = { impact: async () => { /* this phone has no motor */ } }

export const lifeControls = {
  /** The phone's Back button walks the web view's history. */
  back: (): void => history.back(),
  /** The app comes back to the front. */
  resume: (): void => events.fire('resume'),
  /** Somebody takes a picture of the screen. */
  takeScreenshot: (): void => (window as { __veskShot?: () => void }).__veskShot?.(),
}
