// What staff decide holds for what they saw. Where a colleague or the customer has changed that meanwhile, they decide anew.
import { ApiError } from '../../core/net/api'
import { uiConfirm } from '../../core/ui/questions'
import { readFirst } from './save'

export interface Decision<Seen, Answer> {
  /** Reads it as it is now: not every server refuses by itself what was decided on something older. */
  look?: () => Promise<Seen>
  send: (seen: Seen) => Promise<Answer>
  /** Tells what has happened since, and asks. Nothing where it makes no difference. */
  again: (now: Seen, seen: Seen) => string
}

/** False when the answer is no. */
export async function decideOn<Seen, Answer>(seen: Seen, decision: Decision<Seen, Answer>): Promise<Answer | false> {
  const { look, send, again } = decision
  let now = look ? await readFirst(look) : seen
  let question = look && again(now, seen)
  if (!question)
    try {
      return await send(now)
    } catch (failure) {
      // Somebody was faster still.
      const newer = failure instanceof ApiError && (failure.data.now as Seen | undefined)
      question = newer ? again(newer, now) : ''
      if (!newer || !question) throw failure
      now = newer
    }
  return (await uiConfirm(question, { ok: 'باز هم انجام شود', danger: true })) && decideOn(now, decision)
}
