// Staff put a list into another order.
import { Refusal, type Asked } from '../ground/api'
import { bodyOf, listOf, maybe, type Check } from '../ground/checks'

/** The order that a request brings. It is decided on the one that staff saw: a colleague's isn't undone by it. */
export async function newOrder<Id extends string | number>(
  c: Asked,
  id: Check<Id>,
  current: () => readonly { id: Id }[],
): Promise<Id[]> {
  const { ids, from } = await bodyOf(c, { ids: listOf(id, 1000), from: maybe(listOf(id, 1000)) })
  const now = current()
    .map(one => one.id)
    .join()
  // The same again, because the answer got lost, is no other's change.
  if (from && from.join() !== now && ids.join() !== now)
    throw new Refusal('مدیرِ دیگری همین حالا این فهرست را عوض کرد — یک بارِ دیگر بزن', 409)
  return ids
}
