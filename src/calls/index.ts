import { announce } from '../core/announce'
import { offer } from '../core/app'
import { late } from '../core/late'

let room: typeof import('./room') | undefined
const calls = late(async () => room = await import('./room'))

const offered = {
  /** A call exists, ringing or connected. */
  inCall: (): boolean => !!room?.inCall(),
}
type Offered = typeof offered
declare module '../core/app' { interface App extends Offered {} }
offer(offered)

announce({ late: calls.load })
