// Waiting messages in the open thread: drawn from the queue, and swapped for the stored message once the server has it.
import { app } from '../../core/app'
import { byServer } from '../../core/clock'
import { S, signedIn } from '../../core/state'
import { outboxAll } from './outbox-list'
import type { Message } from '../../conversation/types'
import type { OutboxItem } from '../types'

/** Below every id that the composer gives its own bubbles. */
const FIRST_ID = -1e13
let lastId = FIRST_ID

function outboxBubble({ cid, chat_id, payload, at, preview, type, failed = '' }: OutboxItem): Message {
  return {
    id: --lastId,
    pending: true,
    cid,
    failed,
    chat_id,
    type,
    text: preview,
    sender_id: S.me?.id ?? 0,
    sender_name: S.me?.display_name ?? '',
    created_at: byServer(at),
    ...(payload.duration && { duration: payload.duration }),
    file_path: (!payload.enc && payload.file_path) || '',
    ...(payload.reply_to && quote(payload.reply_to)),
  }
}

/** Looked up each time: a quote's words are never written into the queue. */
function quote(id: number): Partial<Message> {
  const answered = S.messages.find(message => message.id === id)
  const readable = answered && (!answered.enc || answered._dec || answered._secretOk)
  return {
    reply_to: id,
    reply_sender: answered?.sender_name || 'پیام',
    reply_text: readable ? answered.text : '',
    reply_type: answered?.type ?? 'text',
  }
}

/** Draws what the open chat's queue has and the thread hasn't, and marks what was refused. */
export async function renderPendingBubbles(): Promise<void> {
  const chatId = S.activeChat?.id
  if (!chatId || !signedIn()) return
  app.restoreUploads()
  const waiting = (await outboxAll()).filter(item => item.chat_id === chatId)
  if (S.activeChat?.id !== chatId || !document.getElementById('messages')) return
  let added = false
  for (const item of waiting) {
    if (item.edits) {
      showWords(item.edits.id, item.preview, true)
      continue
    }
    // The list was read a moment ago: the server may have the message by now.
    if (S.messages.some(message => message.id > 0 && message.client_id === item.cid)) continue
    const bubble = S.messages.find(message => message.pending && message.cid === item.cid)
    if (bubble) markBubble(bubble, item.failed)
    else {
      app.appendMsg(outboxBubble(item))
      added = true
    }
  }
  if (added) app.scrollToBottom(true)
}

/** What a stored message says while a change of it waits, or again once that was refused. */
export function showWords(id: number, text: string, changing = false): void {
  const message = S.messages.find(shown => shown.id === id)
  if (message && message.text !== text) app.rerenderMsg(Object.assign(message, { text, changing }))
}

/** The refusal's words on a waiting bubble, or none. */
export function markBubble(bubble: Message | undefined, failed = ''): void {
  if (!bubble || (bubble.failed ?? '') === failed) return
  bubble.failed = failed
  app.rerenderMsg(bubble)
}

const bubbleAt = (cid: string): number =>
  S.messages.findIndex(message => message.pending && (message.cid === cid || message.upCid === cid))

export function pendingBubble(cid: string): Message | undefined {
  return S.messages[bubbleAt(cid)]
}

/** For a message that is no longer queued. The composer looks after its own bubbles: what it couldn't send may wait on there. */
export function dropBubble(cid: string): void {
  const bubble = pendingBubble(cid)
  if (bubble && bubble.id < FIRST_ID) app.removeMsgNode(bubble.id)
}
