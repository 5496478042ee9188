// A message as one reader gets it: with their own key and nobody else's, and with ticks only on what they wrote.
import type { Message, Poll } from '../../src/conversation/types'
import { accountOf } from '../accounts/accounts'
import { manages, membersOf, othersIn, sees, type Chat, type Member } from './chats'
import { maySee } from '../accounts/privacy'
import { messageOf, type StoredMessage, type StoredPoll } from './message-records'
import { storyOf } from '../stories/records'

const nameOf = (userId: number): string => accountOf(userId)?.display_name ?? 'حسابِ حذف‌شده'

function pollFor(reader: number, { question, options, multiple, votes }: StoredPoll): Poll {
  const all = Object.values(votes)
  return {
    question,
    multiple,
    my_votes: votes[reader] ?? [],
    total_voters: all.length,
    options: options.map((text, index) => ({
      id: index + 1,
      text,
      votes: all.filter(chosen => chosen.includes(index + 1)).length,
    })),
  }
}

/** A channel's people see the channel, not each other, nor who writes there; its managers know who is in it. */
const namesPeople = (chat: Chat, reader: number): boolean =>
  chat.type !== 'channel' || manages(chat, accountOf(reader)!)

export function reactionsOf(chat: Chat, reader: number, message: StoredMessage): NonNullable<Message['reactions']> {
  const seesAll = namesPeople(chat, reader)
  return Object.entries(message.reactions ?? {}).map(([key, emoji]) => {
    const id = Number(key)
    return seesAll || id === reader ? { emoji, user_id: id, display_name: nameOf(id) } : { emoji, user_id: 0 }
  })
}

function quoteFor(reader: number, chat: Chat, message: StoredMessage): Partial<Message> {
  const quoted = messageOf(message.reply_to ?? 0)
  const mine = chat.members[reader]
  if (!quoted || quoted.type === 'service' || !mine || !sees(mine, reader, quoted)) return {}
  return {
    reply_to: quoted.id,
    reply_sender: senderName(chat, quoted),
    reply_type: quoted.type,
    // What disappears after one look must not live on in quotes.
    ...(!quoted.view_ttl && {
      reply_text: quoted.text,
      reply_enc: quoted.enc,
      reply_key: quoted.keys?.[reader]?.payload,
    }),
  }
}

/** A reply to a story shows it as long as it is there. */
function storyFields(id = 0): Partial<Message> {
  const story = storyOf(id)
  return story ? { story_file: story.file_path, story_kind: story.type } : {}
}

function senderName(chat: Chat, message: StoredMessage): string {
  return chat.type === 'channel' && message.type !== 'service' ? chat.title : nameOf(message.sender_id)
}

/** A message of a channel as it reaches its subscribers: from the channel, and from nobody else. */
function fromChannel(chat: Chat, { type, text }: StoredMessage): Partial<Message> {
  if (type !== 'service') return { sender_id: 0 }
  const { k, title } = JSON.parse(text) as Record<string, unknown>
  return { sender_id: 0, sender_name: chat.title, text: JSON.stringify({ k, title }) }
}

/** Whose words were passed on, if that person lets this reader know. */
function forwardFor(reader: number, { name, id, type }: NonNullable<StoredMessage['forward']>): Partial<Message> {
  const author = type === 'user' && accountOf(id ?? 0)
  return author && !maySee(reader, author, 'forward_visibility')
    ? { forward_from: 'یک کاربر', forward_from_type: type }
    : { forward_from: name, forward_from_id: id, forward_from_type: type }
}

/** A channel's posts count how many of its people have read that far. */
export function viewsOf(chat: Chat, message: StoredMessage): number {
  let count = 0
  for (const member of Object.values(chat.members)) if (member.read >= message.id) count++
  return count
}

/** Whether one of the others has read a message, and whether one has received it. */
function ticksOf(id: number, others: Member[]): { read: boolean; delivered: boolean } {
  const there = others.filter(({ since = 0 }) => since < id)
  const read = there.some(member => member.read >= id)
  return { read, delivered: read || there.some(member => member.delivered >= id) }
}

/** What everybody gets as it is stored; whatever isn't named here stays on the server. */
const SHOWN = [
  'id',
  'chat_id',
  'sender_id',
  'created_at',
  'type',
  'text',
  'enc',
  'file_path',
  'file_name',
  'file_size',
  'duration',
  'thumb',
  'waveform',
  'w',
  'h',
  'view_ttl',
  'story_id',
  'edited_at',
  'expires_at',
  'burn_after',
] as const satisfies (keyof StoredMessage & keyof Message)[]

function viewedAt(reader: number, { sender_id, opened = {} }: StoredMessage): number {
  return sender_id === reader ? (Object.values(opened).sort((a, b) => a - b)[0] ?? 0) : (opened[reader] ?? 0)
}

/** Gives the form in which this reader sees the chat's messages. */
export function viewFor(chat: Chat, reader: number): (message: StoredMessage) => Message {
  let others: Member[] | undefined
  const named = namesPeople(chat, reader)
  return message => {
    const { id, keys, poll, reactions, forward } = message
    const own = message.sender_id === reader
    const shown = Object.fromEntries(
      SHOWN.filter(field => message[field] !== undefined).map(field => [field, message[field]]),
    )
    return {
      ...(shown as unknown as Message),
      sender_name: senderName(chat, message),
      ...(!named && !own && fromChannel(chat, message)),
      ...quoteFor(reader, chat, message),
      ...storyFields(message.story_id),
      ...(keys && { enc_key: keys[reader]?.payload }),
      ...(own && message.client_id && { client_id: message.client_id }),
      ...(message.type !== 'service' &&
        (chat.type === 'channel'
          ? { views: viewsOf(chat, message) }
          : own && ticksOf(id, (others ??= othersIn(chat, reader).map(other => chat.members[other]!))))),
      ...(forward && forwardFor(reader, forward)),
      ...(message.view_ttl && { viewed_at: viewedAt(reader, message) }),
      ...(message.pinned_at && { pinned: true }),
      ...(reactions && { reactions: reactionsOf(chat, reader, message) }),
      ...(poll && { poll: pollFor(reader, poll) }),
    }
  }
}

export function pollOf(reader: number, message: StoredMessage): Poll {
  return pollFor(reader, message.poll!)
}

/** Whoever may see a message that was just written or changed. */
export function readersOf(chat: Chat, message: StoredMessage): number[] {
  return membersOf(chat).filter(id => sees(chat.members[id]!, id, message))
}
