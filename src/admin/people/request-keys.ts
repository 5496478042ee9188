// Names for requests that must land once: the server knows a repeat by them.
import { ApiError } from '../../core/net/api'
import { outcomeOpen } from '../kit'

const newKey = (kind: string): string => kind + Date.now().toString(36) + Array.from(crypto.getRandomValues(new Uint8Array(6)), byte => (byte % 36).toString(36)).join('')

/** What was asked for and never answered keeps its name for an hour, also for a sheet that is opened again. Later the same is meant anew. */
const waiting = new Map<string, { key: string; at: number }>()
const HOUR_MS = 3_600_000

/**
 * Runs a request under the name of its purpose until an answer comes. Browsers repeat a request by themselves when its connection breaks:
 * `duplicate` counts only if it was asked for before.
 */
export async function landOnce<Answer extends object>(purpose: string, ask: (key: string) => Promise<Answer>, kind = 'ad'): Promise<Answer & { duplicate?: boolean }> {
  const before = waiting.get(purpose), asked = before && Date.now() - before.at < HOUR_MS ? before : { key: newKey(kind), at: Date.now() }
  waiting.set(purpose, asked)
  let answer: Answer
  try { answer = await ask(asked.key) } catch (failure) {
    // A refusal is an answer too.
    if (failure instanceof ApiError && failure.status && !outcomeOpen(failure)) waiting.delete(purpose)
    throw failure
  }
  waiting.delete(purpose)
  return asked === before ? answer : { ...answer, duplicate: false }
}
