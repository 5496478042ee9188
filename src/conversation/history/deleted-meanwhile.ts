// What was deleted while this device was away leaves it too, however far up it stands and whether or not somebody opens its chat.
import { storedThread } from './device'
import { placeOf, type Thread } from './known'
import { app } from '../../core/app'
import { api } from '../../core/net/api'
import { offKeys } from '../../core/net/offline'

interface Kept {
  chat_id: number
  from: number
  to: number
  count: number
}

/** Only unbroken ranges are counted: there a difference from the server can only be a deletion. */
const countsOf = (chat_id: number, { list, whole }: Thread): Kept[] =>
  whole
    .map(([from, to]) => ({ chat_id, from, to, count: placeOf(list, to + 1) - placeOf(list, from) }))
    .filter(({ count }) => count)

/** The server takes twice as many. */
const AT_ONCE = 1000

/** The server hears how many messages this device keeps, and names those that are still there where it has fewer. */
export async function dropDeleted(): Promise<void> {
  const kept: Kept[] = []
  for (const key of (await offKeys('msgs')) ?? [])
    if (typeof key === 'number') kept.push(...countsOf(key, await storedThread(key)))
  for (let at = 0; at < kept.length; at += AT_ONCE) await dropFrom(kept.slice(at, at + AT_ONCE))
}

async function dropFrom(kept: readonly Kept[]): Promise<void> {
  const { differ } = await api<{ differ: (Omit<Kept, 'count'> & { ids: number[] })[] }>('/messages/compare', {
    method: 'POST',
    body: { kept },
  })
  for (const { chat_id, from, to, ids } of differ) {
    const there = new Set(ids)
    const { list } = await storedThread(chat_id)
    const gone = list
      .slice(placeOf(list, from), placeOf(list, to + 1))
      .filter(({ id }) => !there.has(id))
      .map(({ id }) => id)
    if (gone.length) await app.purgeMessages(chat_id, gone)
  }
}
