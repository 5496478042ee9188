// What the demo people's apps last told of themselves; one of them never did.
import { byUsername } from '../accounts/accounts'
import { clientState, keepClientState, type ClientState } from '../accounts/client-state'
import { seconds } from '../ground/clock'
import { newestBuild } from '../ground/config'

/**
 * Gives the listed demo accounts a last known app state, an hour old. Names without an account are
 * passed over, and a state that is already there is left alone.
 */
const APPS: Record<string, Partial<ClientState>> = {
  sara: { kind: 'android-app', platform: 'android-app', notif: 'on', sdk: 33 },
  reza: { kind: 'android-app', platform: 'android-app', notif: 'blocked', sdk: 29, version: '1.9.4' },
  alex: { kind: 'ios-pwa', platform: 'ios', notif: 'ask' },
  reseller: { kind: 'desktop-app', platform: 'web', notif: 'on' },
}

export function fillDevices(): void {
  for (const [username, app] of Object.entries(APPS)) {
    const id = byUsername(username)?.id
    // The table's values are spread last and replace the defaults, so `reza` keeps his own version
    // while the others get the newest build.
    if (id && !clientState(id))
      keepClientState(id, {
        version: newestBuild(),
        platform: 'web',
        kind: 'pwa',
        notif: '',
        sdk: 0,
        vpn: '',
        at: seconds() - 3600,
        ...app,
      })
  }
}
