// The server's clock, by which messages destroy themselves: many phones are set wrong.
import type { Message } from '../types'
import { deviceMemory } from '../../core/device'

/** How far the phone's clock is ahead of the server's: a message that comes over the link has only just been written. */
let ahead = deviceMemory.json<number>('clock_ahead') ?? Infinity

export function learnClock(writtenNow: number): void {
  const found = Math.min(ahead, Date.now() / 1000 - writtenNow)
  if (Math.abs(found - ahead) > 2) deviceMemory.setJson('clock_ahead', found)
  ahead = found
}

export function clockKnown(): boolean { return ahead !== Infinity }

/** In seconds. Until it is known, the phone's own time stands in. */
export function serverNow(): number { return Date.now() / 1000 - (clockKnown() ? ahead : 0) }

export function isAlive({ expires_at }: Message): boolean { return !expires_at || expires_at > serverNow() }
