// Sending: who may write where and how fast, and everything that follows once a message is stored.
import type { Message } from '../../src/conversation/types'
import { accountOf, type Account } from '../accounts/accounts'
import { Refusal } from '../ground/api'
import { later, now, seconds } from '../ground/clock'
import { chatOf, isSealed, manages, membersOf, myChat, othersIn, peerIn, type Chat } from './chats'
import { contentOf, isMedia, sendFields } from './message-content'
import {
  allMessages,
  eraseMessages,
  messageOf,
  sentAs,
  storeMessage,
  threadOf,
  type NewMessage,
  type StoredMessage,
} from './message-records'
import { viewFor } from './message-view'
import { pushMessage } from './message-push'
import { blocks } from '../accounts/privacy'
import { on, tell } from '../ground/realtime'
import { tellRetry } from './sealing'
import { amount, declareSettings } from '../ground/settings'
import { onLoad, saveSoon } from '../ground/state'

declareSettings({ messages_per_10_seconds: '40' })

/** Refuses whatever would reach somebody across a block. */
export function needNoBlock(chat: Chat, me: Account): void {
  const peer = peerIn(chat, me.id)
  if (peer && blocks(peer.id, me.id)) throw new Refusal('این کاربر پیام‌هایت را نمی‌پذیرد')
  if (peer && blocks(me.id, peer.id)) throw new Refusal('این کاربر را مسدود کرده‌ای — اول رفع مسدودی کن')
}

/** Refuses whoever may not write here. */
export function mayPost(chat: Chat, me: Account, type: Message['type'] = 'text'): void {
  needNoBlock(chat, me)
  if (chat.secret?.state === 'pending') throw new Refusal('چتِ مخفی هنوز پذیرفته نشده')
  if (peerIn(chat, me.id) || chat.type === 'saved' || manages(chat, me)) return
  if (chat.type === 'channel' || !chat.members_can_post) throw new Refusal('forbidden')
  if (isMedia(type) && !chat.members_can_media) throw new Refusal('در این گروه اعضا نمی‌توانند رسانه بفرستند')
}

function slowDown(chat: Chat, me: Account): void {
  if (!chat.slowmode || manages(chat, me)) return
  const since = seconds() - chat.slowmode
  const last = threadOf(chat.id).findLast(
    message => message.created_at <= since || (message.sender_id === me.id && message.type !== 'service'),
  )
  const wait = (last?.created_at ?? 0) - since
  if (wait > 0) throw new Refusal('حالت آهسته روشن است', 429, { retry_after: wait, code: 'slowmode' })
}

const sent = new Map<number, number[]>()

function holdBack(me: Account): void {
  const recent = (sent.get(me.id) ?? []).filter(at => at > now() - 10_000)
  if (recent.length >= amount('messages_per_10_seconds')) {
    throw new Refusal('پیام‌ها زیاد شد — کمی صبر کن', 429, {
      retry_after: Math.max(1, Math.ceil((recent[0]! + 10_000 - now()) / 1000)),
      code: 'rate',
    })
  }
  sent.set(me.id, [...recent, now()])
}

/** Stores a message and lets everybody in the chat know. */
export function post(message: NewMessage): StoredMessage {
  const stored = storeMessage(message)
  const chat = chatOf(stored.chat_id)!
  if (stored.type !== 'service') for (const member of Object.values(chat.members)) delete member.hidden
  for (const id of membersOf(chat)) tell(id, 'message:new', { message: viewFor(chat, id)(stored) })
  tellRetry(stored)
  tellMentioned(chat, stored)
  pushMessage(chat, stored)
  if (stored.expires_at) expire(stored)
  return stored
}

/** Sealed words are looked through on the devices; the server only finds names in what it can read. */
function tellMentioned(chat: Chat, message: StoredMessage): void {
  if (isSealed(chat) || message.type === 'service') return
  const named = new Set(
    Array.from(message.text.matchAll(/(?<!\w)@(\w{3,32})(?!\w)/g), ([, name]) => name!.toLowerCase()),
  )
  const people = named.size
    ? othersIn(chat, message.sender_id).filter(id => named.has(accountOf(id)?.username.toLowerCase() ?? ''))
    : []
  tell(people, 'mention', { chat_id: chat.id, from: chat.title, message_id: message.id })
}

/** Takes a message away from everybody. */
export function remove(message: StoredMessage): void {
  const { id, chat_id } = message
  const chat = chatOf(chat_id)
  eraseMessages([message])
  if (chat) tell(membersOf(chat), 'message:deleted', { id, chat_id })
  saveSoon()
}

/** Takes it away when its time is up. Its end may since have been moved forward: then the later timer finds nothing. */
export function expire(message: StoredMessage): void {
  later(message.expires_at! * 1000 - now(), () => {
    if (message.erased) return
    const chat = chatOf(message.chat_id)
    if (chat?.secret) tell(membersOf(chat), 'secret:burned', { id: chat.id, ids: [message.id] })
    remove(message)
  })
}
onLoad.push(() => {
  for (const message of allMessages()) if (message.expires_at) expire(message)
})

on('message:send', sendFields, (link, given) => {
  const me = accountOf(link.data.userId)!
  // An answer that got lost is asked for again: the message is here already.
  const before = given.cid ? sentAs(me.id, given.cid) : undefined
  if (before) return before.erased ? {} : { message: viewFor(chatOf(before.chat_id)!, me.id)(before) }
  const { chat } = myChat(me.id, given.chat_id)
  mayPost(chat, me, messageOf(given.forward_of ?? 0)?.type ?? given.type)
  const content = contentOf(chat, me, given)
  slowDown(chat, me)
  holdBack(me)
  return {
    message: viewFor(chat, me.id)(post({ ...content, chat_id: chat.id, sender_id: me.id, client_id: given.cid })),
  }
})
