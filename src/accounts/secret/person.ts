// Whom a secret chat is with, as it stood on the screen when it began. Should the server exchange two of them later, words for the one would reach the other.
import { changePair, notKept } from './keys'
import type { Chat } from '../../chats/types'
import { app } from '../../core/app'
import { S } from '../../core/state'
import { toast } from '../../core/ui/toast'
import type { SealedChat, SecretChat } from '../types'

export interface Person extends Pick<Chat, 'peer_id' | 'title' | 'avatar'> {
  /** Names that they had before. What was written under one of them is still for them. */
  earlier?: string[]
}

const people = new Map<number, Person>()
/** What the server says by now. */
const told = new Map<number, Person>()

export const peerOf = ({ peer_id, title, avatar }: Person): SecretChat['peer'] => ({
  id: peer_id,
  display_name: title,
  avatar,
})

export const personIn = (chatId: number): Person | undefined => people.get(chatId)

const isOther = (known: Person, { peer_id, title }: Partial<Person>): boolean =>
  (!!peer_id && peer_id !== known.peer_id) || (!!title && title !== known.title && !known.earlier?.includes(title))
const otherName = ({ title }: Person): string => `این چتِ مخفی با «${title}» است؛ اینجا نامِ دیگری بود`

/** Beside the name stands its own username or none, whomever the server names. */
const ownUsername = ({ peer_id }: Person, now?: Partial<Chat>): Pick<Chat, 'peer_username'> =>
  now?.peer_id === peer_id ? {} : { peer_username: '' }

function show(chatId: number, person: Person): void {
  const secret = S.secret?.get(chatId)
  if (secret) secret.peer = peerOf(person)
  app.patchChat(chatId, { ...person, ...ownUsername(person, told.get(chatId)) })
  if (S.activeChat?.id === chatId) app.drawChatHead()
}

/** What lies beside the chat's key counts more than what this page has shown. */
export function knowPerson(chatId: number, person?: Person): void {
  // On a device that two accounts share, the stored key may belong to the other account.
  if (!person || person.peer_id === S.me?.id) return
  const shown = people.get(chatId)
  people.set(chatId, person)
  if (!shown || (shown.peer_id === person.peer_id && shown.title === person.title)) return
  show(chatId, person)
  if (S.activeChat?.id === chatId && isOther(person, shown)) toast(otherName(person))
}

/** Why these words must not leave: they were written under somebody else's name, while the device's memory gave no answer. */
export function meantForOthers(writtenTo: SealedChat, person?: Person): string | undefined {
  knowPerson(writtenTo.id, person)
  return person && person.peer_id !== S.me?.id && isOther(person, writtenTo) ? otherName(person) : undefined
}

/** The person, name and picture of a record that the server sends, as they were at first. */
export function asBegun({ id, peer_id, title, avatar }: Chat): Person {
  // Written backwards behind such a sign, somebody else's name reads right, and isn't recognised as theirs.
  const now = { peer_id, title: title?.replace(/[\u202D\u202E]/g, ''), avatar }
  told.set(id, now)
  if (!people.has(id)) {
    knowPerson(id, now)
    if (people.has(id)) void changePair(id, pair => (pair && !pair.person ? { ...pair, person: now } : undefined))
  }
  const known = people.get(id) ?? now
  // A picture that was taken away is shown no more.
  return { ...known, avatar: avatar && known.avatar, ...ownUsername(known, now) }
}

/** The same person under another name or with another picture: only people can say whether they chose those themselves. */
export function newLook(chatId: number): Person | undefined {
  const [known, now] = [people.get(chatId), told.get(chatId)]
  const other = known?.peer_id === now?.peer_id && (known?.title !== now?.title || known?.avatar !== now?.avatar)
  return other ? now : undefined
}

export async function takeLook(chatId: number, look: Person): Promise<void> {
  const { title = '', earlier = [] } = people.get(chatId) ?? {}
  const person = { ...look, earlier: [...earlier, title] }
  if (!(await changePair(chatId, pair => pair && { ...pair, person }))) throw notKept()
  people.set(chatId, person)
  show(chatId, person)
}
