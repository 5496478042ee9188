// The chats as their people see them: the list, one chat with its members, and a private chat with somebody.
import type { Chat as Row } from '../../src/chats/types'
import { accountOf, signedIn, type Account } from '../accounts/accounts'
import { api, Refusal } from '../ground/api'
import { bodyOf, id } from '../ground/checks'
import { seconds } from '../ground/clock'
import {
  askedChat,
  beginPrivateChat,
  chatsOf,
  manages,
  membersOf,
  peerIn,
  privateChat,
  savedChat,
  sees,
  type Chat,
  type Member,
} from './chats'
import { placeAfter, threadOf, type StoredMessage } from './message-records'
import { viewFor } from './message-view'
import { tell } from '../ground/realtime'
import { personFor, type Person } from '../accounts/people'
import { cardOf } from '../accounts/privacy'

function lastFor(chat: Chat, mine: Member, userId: number): StoredMessage | undefined {
  const thread = threadOf(chat.id)
  for (let place = thread.length - 1; place >= 0 && thread[place]!.id > mine.from; place--) {
    if (sees(mine, userId, thread[place]!)) return thread[place]
  }
  return undefined
}

/** Nobody has to be told of a call that they took or refused themselves. */
const isNews = ({ type, text }: StoredMessage): boolean =>
  type !== 'service' && (type !== 'call' || /missed(-cancelled)?$/.test(text))

function unreadFor(chat: Chat, mine: Member, userId: number): number {
  const thread = threadOf(chat.id)
  let count = 0
  for (let place = placeAfter(thread, Math.max(mine.read, mine.from)); place < thread.length; place++) {
    const message = thread[place]!
    if (message.sender_id !== userId && isNews(message) && sees(mine, userId, message)) count++
  }
  return count
}

/** A chat as its row, and its header, need it. */
function rowFor(chat: Chat, me: Account): Row {
  const mine = chat.members[me.id]!
  const peer = peerIn(chat, me.id)
  const last = lastFor(chat, mine, me.id)
  const seen = peer && personFor(me.id, peer)
  return {
    id: chat.id,
    type: chat.type,
    title: seen?.display_name ?? chat.title,
    avatar: seen?.avatar ?? chat.avatar,
    ...(seen && {
      peer_id: seen.id,
      peer_username: seen.username,
      peer_last_seen: seen.last_seen,
      peer_last_seen_hidden: seen.last_seen_hidden,
    }),
    unread: unreadFor(chat, mine, me.id),
    marked_unread: !!mine.marked_unread,
    last_read_message_id: mine.read,
    muted: mine.muted_until > seconds(),
    chat_pinned: !!mine.pinned_at,
    archived: !!mine.archived,
    secret: !!chat.secret,
    my_role: mine.role,
    member_count: membersOf(chat).length,
    username: chat.username,
    members_can_post: chat.members_can_post,
    members_can_media: chat.members_can_media,
    last_message: last ? viewFor(chat, me.id)(last) : null,
  }
}

/** What its own screen adds. An invite link is a way in, so only managers hand out that of a closed chat. */
export function detailFor(chat: Chat, me: Account): Row {
  return {
    ...rowFor(chat, me),
    description: chat.description,
    is_public: chat.is_public,
    ...((chat.is_public || manages(chat, me)) && { invite_code: chat.invite_code }),
    join_mode: chat.join_mode,
    slowmode: chat.slowmode,
    discussion_chat_id: chat.discussion_chat_id,
  }
}

/** Pinned chats first, then by their newest message. */
function listFor(me: Account): Row[] {
  const chats = chatsOf(me.id).filter(chat => !chat.members[me.id]!.hidden)
  // Somebody new sees how to begin instead of a list that holds only an empty notebook.
  if (chats.length && !chats.some(chat => chat.type === 'saved')) chats.push(savedChat(me.id))
  const place = (chat: Chat, row: Row): number =>
    row.last_message?.created_at ?? (chat.type === 'saved' ? 0 : chat.members[me.id]!.joined / 1000)
  return chats
    .map(chat => ({ row: rowFor(chat, me), chat }))
    .map(({ row, chat }) => ({
      row,
      pinned: chat.members[me.id]!.pinned_at ?? 0,
      at: place(chat, row),
      last: row.last_message?.id ?? 0,
    }))
    .sort((a, b) => b.pinned - a.pinned || b.at - a.at || b.last - a.last)
    .map(({ row }) => row)
}

api.get('/chats', c => c.json({ chats: listFor(signedIn(c).me) }))

api.post('/chats/private', async c => {
  const { me } = signedIn(c)
  const { user_id } = await bodyOf(c, { user_id: id })
  if (user_id === me.id) return c.json({ chat: rowFor(savedChat(me.id), me) })
  if (!accountOf(user_id)) throw new Refusal('این کاربر پیدا نشد', 404)
  const known = privateChat(me.id, user_id)
  const isListed = !!known && !known.members[me.id]!.hidden
  const chat = beginPrivateChat(me.id, user_id)
  // Their other devices read the list anew: an empty chat has no message that would tell them.
  if (!isListed) tell(me.id, 'chat:read:self', { chat_id: chat.id })
  return c.json({ chat: rowFor(chat, me) })
})

type MemberRow = Person & { member_role: string }

/** A channel's people see the channel, not each other. */
function memberRows(chat: Chat, me: Account): MemberRow[] {
  if (chat.type === 'channel' && !manages(chat, me)) return []
  return membersOf(chat)
    .flatMap(id => accountOf(id) ?? [])
    .map(member => ({ ...personFor(me.id, member), member_role: chat.members[member.id]!.role }))
}

api.get('/chats/:id', c => {
  const { me, chat } = askedChat(c)
  const removed = chat.removed.flatMap(id => accountOf(id) ?? []).filter(({ closed }) => !closed)
  return c.json({
    chat: detailFor(chat, me),
    members: memberRows(chat, me),
    ...(manages(chat, me) && { removed: removed.map(one => cardOf(me.id, one)) }),
  })
})
