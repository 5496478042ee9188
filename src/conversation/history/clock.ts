// The server's clock, by which messages destroy themselves: many phones are set wrong.
import type { Message } from '../types'
import { deviceMemory } from '../../core/device'

/** How far the phone's clock is ahead of the server's: a message that comes over the link has only just been written. */
let ahead = deviceMemory.json<number>('clock_ahead') ?? Infinity

/** No message is on its way for so many seconds: then somebody has set the phone's clock. */
const SET_ANEW = 120

export function learnClock(writtenNow: number): void {
  const seen = Date.now() / 1000 - writtenNow, found = seen > ahead + SET_ANEW ? seen : Math.min(ahead, seen)
  if (Math.abs(found - ahead) > 2) deviceMemory.setJson('clock_ahead', found)
  ahead = found
}

export function clockKnown(): boolean { return ahead !== Infinity }

/** In seconds. Until it is known, the phone's own time stands in. */
export function serverNow(): number { return Date.now() / 1000 - (clockKnown() ? ahead : 0) }

export function isAlive({ expires_at }: Message): boolean { return !expires_at || expires_at > serverNow() }
