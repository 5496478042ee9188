import { announce } from '../core/announce'
import { offer } from '../core/app'
import { overlay } from '../core/frame/layers'
import { late } from '../core/late'
import { S } from '../core/state'

let room: typeof import('./room') | undefined
const calls = late(async () => (room = await import('./room')))

const offered = {
  startCall: calls.task('startCall'),
  /** A call exists, ringing or connected. */
  inCall: (): boolean => !!room?.inCall(),
  /** The call screen is in front. */
  callFront: (): boolean => !!room?.inCall() && room.steps.callFront(),
  /** A passing line on the call screen. */
  callFlash: (text: string): void => room?.steps.callFlash(text),
}
type Offered = typeof offered
declare module '../core/app' {
  interface App extends Offered {}
}
offer(offered)

const EVENTS = [
  'incoming',
  'taken',
  'accepted',
  'declined',
  'ended',
  'joined',
  'member-joined',
  'member-left',
  'ringing',
  'member-declined',
  'member-away',
  'member-back',
  'state',
  'signal',
  'limit-warn',
  'net',
]

announce({
  late: calls.load,
  // The first ones wait for the code, and keep their order.
  events: Object.fromEntries(
    EVENTS.map(event => [`call:${event}`, async (payload: never) => (await calls.load()).hearCall(event, payload)]),
  ),
  onLink: link => {
    link.on('connect', () => (room ? room.linkBack() : link.emit('call:sync')))
    link.on('disconnect', () => room?.linkLost())
  },
  layers: [
    // The lock hides them, and what was typed there.
    { place: 'call', reach: 'gate', ...overlay('#callAddOv, .call-reply') },
    { place: 'call', reach: 'lock', isOpen: offered.callFront, close: () => !!room?.leaveCallScreen() },
  ],
  destinations: {
    // A ring's notification was tapped: the server is asked for the ring.
    openCall: () => {
      focus()
      if (!offered.inCall()) S.socket?.emit('call:sync')
    },
  },
})
