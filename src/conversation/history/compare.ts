// Where the device believes that it has all of a chat's messages, the server says whether that is so: one may have been deleted while this device was away, however far up it stood, and of another the link may never have told.
import { ask, chatsHere, storedThread } from './device'
import { placeOf, type Thread } from './known'
import { app } from '../../core/app'
import { api } from '../../core/net/api'
import { S } from '../../core/state'

interface Kept {
  chat_id: number
  from: number
  to: number
  count: number
}

interface Answer {
  differ: (Omit<Kept, 'count'> & { ids: number[] })[]
  /** Who has asked. */
  me?: number
  /** The chats that are gone, or that they are no longer in. */
  over?: number[]
}

/** Only unbroken ranges are counted: where something is missing, that is known already. */
const countsOf = (chat_id: number, { list, whole }: Thread): Kept[] =>
  whole
    .map(([from, to]) => ({ chat_id, from, to, count: placeOf(list, to + 1) - placeOf(list, from) }))
    .filter(({ count }) => count)

/** The server takes twice as many. */
const AT_ONCE = 1000

/** The server hears how many messages this device keeps, of these chats or of all, and names those that are there where it has more or fewer. */
export async function compareKept(chats?: readonly number[]): Promise<void> {
  const kept: Kept[] = []
  for (const chat of chats ?? (await chatsHere())) kept.push(...countsOf(chat, await storedThread(chat)))
  for (let at = 0; at < kept.length; at += AT_ONCE) await mend(kept.slice(at, at + AT_ONCE))
}

async function mend(kept: readonly Kept[]): Promise<void> {
  const { differ, me, over } = await api<Answer>('/messages/compare', { method: 'POST', body: { kept } })
  // Another tab may have signed somebody else in, who isn't in these chats.
  if (me === S.me?.id)
    for (const chat of over ?? [])
      await (app.isSecret(chat) ? app.secretChatGone(chat, 'meanwhile') : app.endChat(chat))
  for (const { chat_id, from, to, ids } of differ) {
    const { list } = await storedThread(chat_id)
    const here = list.slice(placeOf(list, from), placeOf(list, to + 1)).map(({ id }) => id)
    const gone = here.filter(id => !ids.includes(id))
    if (gone.length) await app.purgeMessages(chat_id, gone)
    // A page ends with the newest of them, and reaches as far up as it can.
    for (let missing = ids.filter(id => !here.includes(id)); missing.length;) {
      const [first] = await ask(chat_id, { before: missing[missing.length - 1]! + 1 })
      missing = first ? missing.filter(id => id < first.id) : []
    }
  }
}
