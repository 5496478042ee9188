// From composed words to a sealed message in the queue.
import { S } from '../../core/state'
import { toast } from '../../core/ui/toast'
import { newCid } from './delivery'
import { E2EE_BODY_MAX } from '../sealing/media-fields'
import { outboxAdd, outboxFlush } from './outbox'
import { e2eeSeal } from '../sealing/seal'
import type { Chat } from '../../chats/types'
import type { MessageType } from '../../conversation/types'
import type { SendPayload } from '../types'

/** False when nothing was queued; the user has been told why, and the caller gives the words back. */
export async function e2eeSendTyped(chat: Chat, type: MessageType, text: string, extra: Partial<SendPayload> = {}): Promise<boolean> {
  const { cid = newCid(), ...fields } = extra
  const writer = S.me?.id
  const sealed = await e2eeSeal(chat, text)
  // Sealing may have waited for keys: another account's queue must not get these words.
  if (!sealed || S.me?.id !== writer) return false
  if ('body' in sealed && sealed.body.length > E2EE_BODY_MAX) {
    toast('متن خیلی طولانی است — آن را در چند پیام بفرست')
    return false
  }
  if (!await outboxAdd({ chat_id: chat.id, type, ...fields, ...sealed, cid }, text, type)) return false
  void outboxFlush()
  return true
}

export function e2eeSendText(chat: Chat, text: string, replyTo?: number | null, cid?: string): Promise<boolean> {
  return e2eeSendTyped(chat, 'text', text, { reply_to: replyTo ?? null, ...cid && { cid } })
}
