// The chats and who is in them: the records, and the few questions that every other file about chats asks.
import { randomBytes } from 'node:crypto'
import { accountOf, signedIn, type Account } from '../accounts/accounts'
import { Refusal, type Asked } from '../ground/api'
import { idIn } from '../ground/checks'
import { now } from '../ground/clock'
import { newestId, type StoredMessage } from './message-records'
import { table } from '../ground/state'

export type Role = 'owner' | 'admin' | 'member'

export interface Member {
  /** Written while they were out of the chat, so never sealed for them. */
  away?: [after: number, upto: number][]
  role: Role
  /** Milliseconds: who has been here longest takes over. */
  joined: number
  /** The newest message that this person has read, and that their devices hold. */
  read: number
  delivered: number
  /** What isn't newer than this message isn't theirs: it came before them, or they have cleared it. */
  from: number
  /** Up to this message they have received and read nothing here: they came after it. */
  since?: number
  /** Seconds; FOREVER for always. */
  muted_until: number
  pinned_at?: number
  archived?: true
  marked_unread?: true
  /** Deleted from this person's list until the next message. */
  hidden?: true
  /** What this person has pinned for themselves. */
  pins?: number[]
}

/** A private chat whose keys never leave the two devices; the server hands over the public halves. */
export interface SecretState {
  state: 'pending' | 'ready'
  initiator: number
  /** Seconds after which a message that was read destroys itself; 0 for never. */
  ttl: number
  pubs: Record<number, string>
}

export interface Chat {
  /** Who has gone, with what they could read: it is theirs again when they come back. */
  gone?: Record<number, { from: number; at: number; away: [after: number, upto: number][] }>
  id: number
  type: 'private' | 'group' | 'channel' | 'saved'
  title: string
  description: string
  avatar: string
  /** Public name, empty for a private chat. */
  username: string
  is_public: boolean
  invite_code: string
  join_mode: 'open' | 'request'
  slowmode: number
  members_can_post: boolean
  members_can_media: boolean
  discussion_chat_id?: number
  created_at: number
  /** The name of the request that made it: whoever asks under it again never got the answer. */
  client_id?: string
  members: Record<number, Member>
  /** Taken out by a manager: neither a link nor a public join brings them back. */
  removed: number[]
  /** Who waits for a manager's yes. */
  requests: number[]
  secret?: SecretState
}

export const SAVED = 'پیام‌های ذخیره‌شده'
export const FOREVER = Number.MAX_SAFE_INTEGER

const chats = table('chats', () => ({ last: 0, list: {} as Record<number, Chat> }))

export function allChats(): Chat[] {
  return Object.values(chats.list)
}
export function chatOf(id: number): Chat | undefined {
  return chats.list[id]
}
export function chatsOf(userId: number): Chat[] {
  return allChats().filter(chat => chat.members[userId])
}
export function byPublicName(name: string): Chat | undefined {
  return allChats().find(chat => !!chat.username && chat.username.toLowerCase() === name.toLowerCase())
}
export function forgetChat(chat: Chat): void {
  delete chats.list[chat.id]
}

export function membersOf(chat: Chat): number[] {
  return Object.keys(chat.members).map(Number)
}
export function othersIn(chat: Chat, userId: number): number[] {
  return membersOf(chat).filter(id => id !== userId)
}
export function peerIn(chat: Chat, userId: number): Account | undefined {
  return chat.type === 'private' ? accountOf(othersIn(chat, userId)[0] ?? 0) : undefined
}

/** Only a channel's posts can be read by the server. */
export function isSealed(chat: Chat): boolean {
  return chat.type !== 'channel'
}

export function newInvite(): string {
  return randomBytes(12).toString('base64url')
}

export function newChat(type: Chat['type'], people: Record<number, Role>, more: Partial<Chat> = {}): Chat {
  const chat: Chat = {
    title: '',
    description: '',
    avatar: '',
    username: '',
    is_public: false,
    join_mode: 'open',
    slowmode: 0,
    members_can_post: true,
    members_can_media: true,
    created_at: Math.floor(now() / 1000),
    members: {},
    removed: [],
    requests: [],
    invite_code: type === 'group' || type === 'channel' ? newInvite() : '',
    ...more,
    id: ++chats.last,
    type,
  }
  for (const [id, role] of Object.entries(people)) addMember(chat, Number(id), role)
  return (chats.list[chat.id] = chat)
}

/** Whoever comes into a sealed chat couldn't open what was written without them: it begins here for newcomers, and goes on for who comes back. */
export function addMember(chat: Chat, userId: number, role: Role = 'member'): void {
  const newest = newestId(chat.id)
  const before = chat.gone?.[userId]
  chat.members[userId] = {
    role,
    joined: now(),
    read: newest,
    delivered: newest,
    muted_until: 0,
    ...(newest && { since: newest }),
    from: before?.from ?? (isSealed(chat) ? newest : 0),
    ...(before && { away: [...before.away, [before.at, newest]] }),
  }
  chat.requests = chat.requests.filter(id => id !== userId)
  chat.removed = chat.removed.filter(id => id !== userId)
}

export function dropMember(chat: Chat, userId: number): void {
  const { from, away = [] } = chat.members[userId]!
  if (isSealed(chat)) (chat.gone ??= {})[userId] = { from, away, at: newestId(chat.id) }
  delete chat.members[userId]
}

export function privateChat(one: number, other: number): Chat | undefined {
  return allChats().find(chat => chat.type === 'private' && !chat.secret && chat.members[one] && chat.members[other])
}

/** The chat with somebody, begun if there is none. Nobody learns that somebody looked at them: it shows there with the first message. */
export function beginPrivateChat(me: number, other: number): Chat {
  let chat = privateChat(me, other)
  if (!chat) {
    chat = newChat('private', { [me]: 'member', [other]: 'member' })
    chat.members[other]!.hidden = true
  }
  delete chat.members[me]!.hidden
  return chat
}

export function savedChat(userId: number): Chat {
  return (
    chatsOf(userId).find(chat => chat.type === 'saved') ?? newChat('saved', { [userId]: 'owner' }, { title: SAVED })
  )
}

export interface Mine {
  chat: Chat
  mine: Member
}

/** A chat that this person is in; refuses every other one as if it weren't there. */
export function myChat(userId: number, id: number): Mine {
  const chat = chatOf(id)
  const mine = chat?.members[userId]
  if (!chat || !mine) throw new Refusal('گفتگو پیدا نشد', 404)
  return { chat, mine }
}

/** Who asks, and for which of their chats. */
export function askedChat(c: Asked): Mine & { me: Account } {
  const { me } = signedIn(c)
  return { me, ...myChat(me.id, idIn(c)) }
}

/** The service's own admins look after every group and channel that they are in. */
export function manages(chat: Chat, who: Account): boolean {
  if (chat.type !== 'group' && chat.type !== 'channel') return false
  const role = chat.members[who.id]?.role
  return role === 'owner' || role === 'admin' || (!!role && who.role === 'admin')
}

export function needManager(chat: Chat, who: Account): void {
  if (!manages(chat, who)) throw new Refusal('این کار فقط با مدیرانِ گفتگوست', 403)
}

/** Whether a message is still there for somebody. */
export function sees(mine: Member, userId: number, message: StoredMessage): boolean {
  return (
    message.id > mine.from &&
    !message.hidden?.includes(userId) &&
    !mine.away?.some(([after, upto]) => message.id > after && message.id <= upto)
  )
}

/** Everybody with whom somebody shares more than a channel. */
export function acquainted(userId: number): number[] {
  return [
    ...new Set(
      chatsOf(userId)
        .filter(chat => chat.type !== 'channel')
        .flatMap(chat => othersIn(chat, userId)),
    ),
  ]
}
