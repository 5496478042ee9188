// What each person's app last told of itself: its build, its device, whether notifications and the tunnel are on.
import { signedIn } from './accounts'
import { api, done } from '../ground/api'
import { bodyOf, oneOf, text, whole, type Read } from '../ground/checks'
import { seconds } from '../ground/clock'
import { table } from '../ground/state'

/**
 * One table serves twice: the posted body is checked against it, and Read derives the stored type
 * from it, so a change here alters both together.
 */
const report = {
  version: text(40),
  platform: oneOf('android-app', 'ios', 'web'),
  kind: oneOf('desktop-app', 'android-app', 'ios-pwa', 'ios-browser', 'pwa', 'android-browser', 'desktop-browser'),
  notif: oneOf('on', 'ask', 'blocked', 'old-ios', ''),
  sdk: whole(),
  vpn: oneOf('', 'connecting', 'connected'),
}
export type ClientState = Read<typeof report> & { at: number }

const states = table('clients', (): Record<number, ClientState> => ({}))

export function clientState(userId: number): ClientState | undefined {
  return states[userId]
}
export function keepClientState(userId: number, state: ClientState): void {
  states[userId] = state
}

api.post('/client/state', async c => {
  const { me } = signedIn(c)
  // A report that fails its checks throws before anything is stored, so the last one stands. The
  // time comes after the spread, from the server's clock, and the record is replaced whole, not
  // merged.
  keepClientState(me.id, { ...(await bodyOf(c, report)), at: seconds() })
  return done(c)
})
