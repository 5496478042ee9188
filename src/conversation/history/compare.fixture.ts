// The server's side of the comparison, for tests.
import type { Message } from '../types'

interface Kept {
  from: number
  to: number
  count: number
}

/** What it answers to this request when it has these messages. */
export function differences(body: string, there: readonly Pick<Message, 'id'>[]): (Kept & { ids: number[] })[] {
  return (JSON.parse(body) as { kept: Kept[] }).kept
    .map(range => ({ ...range, ids: there.map(({ id }) => id).filter(id => id >= range.from && id <= range.to) }))
    .filter(({ ids, count }) => ids.length !== count)
}
