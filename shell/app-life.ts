import type { PhonePlugins, ShellBridge } from '../src/core/shell'
import { pluginEvents } from './events'

const events = pluginEvents()

export const lifeMembers: Pick<ShellBridge, 'otaReady' | 'moveToBack' | 'secureOn' | 'secureOff' | 'onScreenshot'> = {
  otaReady: () => {
    /* this copy of the page stays; nothing to roll back here */
  },
  moveToBack: () => true,
  secureOn: () => {
    /* nobody photographs a simulation */
  },
  secureOff: () => {
    /* as above */
  },
  onScreenshot: () => {
    /* it only stands here */
  },
}

export const App: PhonePlugins['App'] = { on: events.on }
export const Haptics: PhonePlugins['Haptics'] = {
  impact: async () => {
    /* this phone has no motor */
  },
}

export const lifeControls = {
  /** The phone's Back button walks the web view's history. */
  back: (): void => history.back(),
  /** The app comes back to the front. */
  resume(): void {
    events.fire('resume')
    document.dispatchEvent(new Event('resume'))
  },
  /** Somebody takes a picture of the screen. */
  takeScreenshot: (): void => (window as { __veskShot?: () => void }).__veskShot?.(),
}
