// A second tap, or the repeat after a lost answer, makes nothing twice.
import type { Account } from '../accounts/accounts'
import { seconds } from '../ground/clock'
import { isPlain } from '../ground/plain'

/** Seconds. Within them the same again is a second tap, or a request whose answer got lost; later it is meant anew. */
export const REPEAT_S = isPlain ? 0 : 120
const made = new Map<string, { at: number; answer: object }>()

/** Makes it, or answers what came of the same request a moment ago, unless that is gone again. */
export function doneLately<Answer extends object>(
  me: Account,
  given: object,
  make: () => Answer,
  isThere: (made: Answer) => boolean,
): Answer {
  for (const [known, { at }] of made) if (seconds() - at >= REPEAT_S) made.delete(known)
  const asked = `${me.id} ${JSON.stringify(given)}`
  const before = made.get(asked)
  if (before && isThere(before.answer as Answer)) return before.answer as Answer
  const answer = make()
  made.set(asked, { at: seconds(), answer })
  return answer
}
