// What staff decide holds for what they saw. Where a colleague or the customer has changed that meanwhile, they decide anew.
import { ApiError } from '../../core/net/api'
import { uiConfirm } from '../../core/ui/questions'

/** `again` tells what has happened since, and asks. False when the answer is no. */
export async function decideOn<Seen, Answer>(
  seen: Seen,
  send: (seen: Seen) => Promise<Answer>,
  again: (now: Seen, seen: Seen) => string,
): Promise<Answer | false> {
  try {
    return await send(seen)
  } catch (failure) {
    const now = failure instanceof ApiError && (failure.data.now as Seen | undefined)
    if (!now) throw failure
    return (await uiConfirm(again(now, seen), { ok: 'باز هم انجام شود', danger: true })) && decideOn(now, send, again)
  }
}
