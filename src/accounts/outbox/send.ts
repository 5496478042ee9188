// Composed words go into the queue first, and are sealed when they leave: whatever the keys are doing, no word gets lost.
import { toast } from '../../core/ui/toast'
import { newCid } from './delivery'
import { outboxAdd, outboxFlush } from './outbox'
import { outboxDrop } from './outbox-list'
import { dropBubble } from './pending-bubbles'
import { E2EE_BODY_MAX, sealedLen } from '../sealing/media-fields'
import { findReaders } from '../sealing/recipients'
import { E2EE_REQUIRED, isSecret } from '../sealing/kinds'
import { secretBlock, whyUnsealed } from '../sealing/seal'
import type { Chat } from '../../chats/types'
import type { MessageType } from '../../conversation/types'
import type { OutboxItem, SendPayload } from '../types'

/** Words that have to be sealed before they leave; none for a channel's, which go open. */
export function unsealed({ id, type, peer_id, title, secret }: Chat, words: string): OutboxItem['unsealed'] {
  const chat = { id, type, peer_id, title, secret: secret || isSecret(id) }
  return E2EE_REQUIRED(chat) ? { chat, words } : undefined
}

/** Why the words can't even wait, as far as this device knows at once. */
export function refusalOf(chat: Chat, words: string): string {
  return (
    secretBlock(chat)?.error ??
    (E2EE_REQUIRED(chat) && sealedLen(words) > E2EE_BODY_MAX ? 'متن خیلی طولانی است — آن را در چند پیام بفرست' : '')
  )
}

/**
 * The message is in the queue when this returns, before its promise settles. False when it isn't there any more:
 * the user has been told why, and the caller gives the words back. `at` gives it an earlier place in the queue.
 */
export async function e2eeSendTyped(
  chat: Chat,
  type: MessageType,
  text: string,
  extra: Partial<SendPayload> & { at?: number } = {},
): Promise<boolean> {
  const refusal = refusalOf(chat, text)
  if (refusal) {
    toast(refusal)
    return false
  }
  const { cid = newCid(), at, ...fields } = extra
  const sealedLater = unsealed(chat, text)
  if (
    !(await outboxAdd({ chat_id: chat.id, type, ...fields, ...(!sealedLater && { text }), cid }, text, type, {
      unsealed: sealedLater,
      ...(at && { at }),
    }))
  )
    return false
  // Whoever has never opened the app can't get it, and nobody knows when they will.
  if (
    chat.type === 'private' &&
    !sealedLater?.chat.secret &&
    (await findReaders(chat)) === 'keyless' &&
    (await outboxDrop(cid))
  ) {
    dropBubble(cid)
    toast(whyUnsealed('keyless'))
    return false
  }
  void outboxFlush()
  return true
}

export function e2eeSendText(chat: Chat, text: string, replyTo?: number | null, cid?: string): Promise<boolean> {
  return e2eeSendTyped(chat, 'text', text, { reply_to: replyTo ?? null, ...(cid && { cid }) })
}
