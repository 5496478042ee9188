// Wakes people for a message while none of their pages is in front.
import type { MessageType } from '../../src/conversation/types'
import { accountOf } from '../accounts/accounts'
import { seconds } from '../ground/clock'
import { isSealed, othersIn, type Chat } from './chats'
import { onErase, type StoredMessage } from './message-records'
import { push, takeBack } from '../ground/push'

/** What the server can say of a message that it can't read. */
const KINDS: Partial<Record<MessageType, string>> = {
  image: '📷 عکس',
  video: '🎬 ویدیو',
  voice: '🎤 پیام صوتی',
  file: '📄 فایل',
  videonote: '🎥 پیام ویدیویی',
  sticker: '🙂 استیکر',
  poll: '📊 نظرسنجی',
  location: '📍 موقعیت مکانی',
  contact: '👤 مخاطب',
}

function wordsOf(chat: Chat, message: StoredMessage): string {
  const kind = message.view_ttl ? '🔥 رسانهٔ یک‌بارمصرف' : KINDS[message.type]
  return isSealed(chat) || message.type !== 'text'
    ? (kind ?? 'پیام جدید')
    : message.text
        .replace(/\s+/g, ' ')
        .slice(0, 140)
        .replace(/\p{Cs}$/u, '')
}

export function pushMessage(chat: Chat, message: StoredMessage): void {
  if (message.type === 'service' || message.type === 'call') return
  const sender = accountOf(message.sender_id)?.display_name ?? ''
  const inGroup = chat.type === 'group'
  const body = wordsOf(chat, message)
  for (const to of othersIn(chat, message.sender_id)) {
    if (chat.members[to]!.muted_until > seconds()) continue
    const key = message.keys?.[to]?.payload
    push(to, {
      chat_id: chat.id,
      message_id: message.id,
      to,
      title: chat.type === 'private' ? sender : chat.title,
      body: inGroup ? `${sender}: ${body}` : body,
      ...(inGroup && { sn: sender }),
      // Of other kinds the sealed part is a description with the file's key, nothing to show.
      ...(message.type === 'text' && message.enc && key && { e: true, eb: message.text, ek: key }),
    })
  }
}

/** This person has read a chat that far, or left it. */
export function dropPushes(userId: number, chatId: number, upto = Infinity): void {
  takeBack('read', (user, chat, message) => user === userId && chat === chatId && message <= upto)
}
onErase.push(ids => takeBack('deleted', (_user, _chat, message) => ids.has(message)))
