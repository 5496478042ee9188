// The server's clock: many phones are set wrong, and some are put right while the app runs.
import { deviceMemory } from './device'

/** By how many seconds the phone's clock is ahead of the server's, less what each message from there took on its way. */
let ahead = deviceMemory.json<number>('clock_ahead') ?? Infinity

/** The time that the server said last, to within a minute: a phone that shows an earlier one is still behind. */
let heard = deviceMemory.json<number>('clock_heard') ?? 0

/** Further off than this the phone's clock was set by somebody. */
const SET_ANEW = 120

/** Stays the same until the phone's clock is set, or the phone has slept. */
export const setting = (): number => (Date.now() - performance.now()) / 1000
let learnedAt = -Infinity

/** Since the server's last word, or since the clock had this setting. */
export const notSetSince = (then = learnedAt): boolean => Math.abs(setting() - then) < SET_ANEW

/** The server has said what time it is, in Unix seconds. On a thin line its words may be minutes on their way. */
export function learnClock(saidNow: number): void {
  if (!saidNow) return
  // Put forward since then, the phone is further ahead than it was. After a sleep it only seems so, until a quicker word comes.
  const putForward = Math.max(0, Math.round(setting() - learnedAt))
  aheadBy(Math.min(Date.now() / 1000 - saidNow, ahead + putForward))
  if (Math.abs(saidNow - heard) > 60) deviceMemory.setJson('clock_heard', (heard = saidNow))
  learnedAt = setting()
}

function aheadBy(seconds: number): void {
  if (Math.abs(seconds - ahead) > 2) deviceMemory.setJson('clock_ahead', seconds)
  ahead = seconds
}

export function clockKnown(): boolean {
  return ahead !== Infinity
}

/**
 * In Unix seconds. Until it is known, the phone's own time stands in. While the phone may have been put right since the
 * server's last word, the earlier of the two counts: nothing may end too soon for that.
 */
export function serverNow(): number {
  const phone = Date.now() / 1000
  const isSure = notSetSince() || phone < heard - SET_ANEW
  if (!clockKnown()) return phone
  // The server's time only goes forward: a phone that would set it back was set back itself.
  aheadBy(Math.min(ahead, phone - heard))
  return phone - (isSure ? ahead : Math.max(0, ahead))
}

/** When something happened that this phone noted by its own clock, in milliseconds. It has happened, so it is never later than now. */
export function byServer(phoneMs: number): number {
  return Math.floor(serverNow() - Math.max(0, Date.now() - phoneMs) / 1000)
}
