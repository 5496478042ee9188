// Whom a secret chat is with, as it stood on the screen when it began. Should the server exchange two of them later, words for the one would reach the other.
import { changePair, notKept } from './keys'
import type { Chat } from '../../chats/types'
import { app } from '../../core/app'
import { S } from '../../core/state'

export type Person = Pick<Chat, 'peer_id' | 'title' | 'avatar'>

const people = new Map<number, Person>()
/** What the server says by now. */
const told = new Map<number, Person>()

export const personIn = (chatId: number): Person | undefined => people.get(chatId)

const same = (one: Person, other: Person): boolean => one.peer_id === other.peer_id && one.title === other.title

/** What lies beside the chat's key counts. Answers what people must hear when somebody else has stood there until now. */
export function knowPerson(chatId: number, person?: Person): string | undefined {
  // Two accounts may share this device, and the key be the other one's.
  if (!person || person.peer_id === S.me?.id) return undefined
  const shown = people.get(chatId)
  people.set(chatId, person)
  if (!shown || same(shown, person)) return undefined
  app.patchChat(chatId, person)
  if (S.activeChat?.id === chatId) app.drawChatHead()
  return `این چتِ مخفی با «${person.title}» است؛ اینجا نامِ دیگری بود`
}

/** The person, name and picture of a record that the server sends, as they were at first. */
export function asBegun({ id, peer_id, title, avatar }: Chat): Person {
  const now = { peer_id, title, avatar }
  told.set(id, now)
  if (!people.has(id)) {
    knowPerson(id, now)
    if (people.has(id)) void changePair(id, pair => (pair && !pair.person ? { ...pair, person: now } : undefined))
  }
  const known = people.get(id) ?? now
  // A picture that was taken away is shown no more.
  return { ...known, avatar: avatar && known.avatar }
}

/** The same person under another name or with another picture: only people can say whether they chose those themselves. */
export function newLook(chatId: number): Person | undefined {
  const [known, now] = [people.get(chatId), told.get(chatId)]
  const other = known?.peer_id === now?.peer_id && (known?.title !== now?.title || known?.avatar !== now?.avatar)
  return other ? now : undefined
}

export async function takeLook(chatId: number, person: Person): Promise<void> {
  if (!(await changePair(chatId, pair => pair && { ...pair, person }))) throw notKept()
  knowPerson(chatId, person)
  app.patchChat(chatId, person)
}
