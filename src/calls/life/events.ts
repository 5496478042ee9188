// What the server says of calls. An event of another call, or of one that is over, changes nothing.
import { joined, memberDeclined, memberJoined, memberLeft, memberRung } from './adding'
import { answered, type Answered } from './dialling'
import { declined, ended, hasEnded } from './ending'
import { memberAway, memberBack } from './resuming'
import { ringsHere, takenElsewhere, type Ring } from './ringing'
import { warnOfLimit } from './volume'
import { Call, inCall, steps } from '../call'

const HEARD: Record<string, (event: never) => unknown> = {
  accepted: answered,
  taken: takenElsewhere,
  declined,
  ended,
  'limit-warn': warnOfLimit,
  joined,
  'member-joined': memberJoined,
  ringing: memberRung,
  'member-declined': memberDeclined,
  'member-left': memberLeft,
  'member-away': memberAway,
  'member-back': memberBack,
  state: (state: Parameters<typeof steps.onCallState>[0]) => steps.onCallState(state),
  signal: ({ from, data }: { from: number; data: Parameters<typeof steps.onCallSignal>[1] }) =>
    steps.onCallSignal(from, data),
  net: ({ intl, vkbps }: Answered) => steps.setIntlCap(!!intl, vkbps),
}

/** While a dial has no room yet, only what is known to belong to an earlier call is somebody else's. */
function sameRoom(room?: string | null): boolean {
  return !room || (Call.room ? room === Call.room : !hasEnded(room))
}

export function hearCall(event: string, payload: { room?: string } | null): void {
  if (event === 'incoming') ringsHere((payload ?? {}) as Ring)
  else if (inCall() && sameRoom(payload?.room)) HEARD[event]?.((payload ?? {}) as never)
}
