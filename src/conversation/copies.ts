// What this device keeps of the threads: in memory as it was opened, in its database as it was sent.
import type { Message } from './types'
import { isUnsent } from './window'
import { threadGet, type StoredThread } from '../core/net/copies'
import { offChange, offDel, offKeys } from '../core/net/offline'
import { S } from '../core/state'

const KEPT = 60

/** Deleted while this page is open: an answer that was on its way doesn't bring them back. */
const gone = new Set<number>()

/** Without what was deleted or has destroyed itself. */
export function living(messages: readonly Message[]): Message[] {
  const now = Date.now() / 1000
  return messages.filter(({ id, expires_at }) => !gone.has(id) && (!expires_at || expires_at > now)).map(unquoted)
}

/** An answer to a message that is gone no longer says what that one said. Any other stays the record that it is. */
export function unquoted(message: Message): Message {
  return gone.has(message.reply_to ?? 0) ? { ...message, ...NO_QUOTE } : message
}
const NO_QUOTE = { reply_to: null, reply_sender: '', reply_text: '', reply_type: '', reply_enc: 0, reply_key: '', _replyCipher: '' } as const satisfies Partial<Message>

export function rememberTail(chatId: number, messages: readonly Message[]): void {
  (S.msgCache ??= new Map()).set(chatId, messages.filter(message => !isUnsent(message)).slice(-KEPT))
}

/** The chat's newest messages as this page last had them, ready to be drawn. */
export function rememberedTail(chatId: number): Message[] { return living(S.msgCache?.get(chatId) ?? []) }

/** The newest messages that can be had without the server. */
export async function copiedTail(chatId: number): Promise<Message[]> {
  const remembered = rememberedTail(chatId)
  return remembered.length ? remembered : living((await threadGet(chatId))?.list ?? [])
}

/** Takes messages out of every copy. Where nobody knows their chat, all of them are looked through. */
export async function forgetMessages(ids: readonly number[], chatId?: number): Promise<void> {
  for (const id of ids) gone.add(id)
  const without = (messages: Message[]): Message[] => messages.filter(({ id }) => !gone.has(id)).map(unquoted)
  const concerned = ({ id, reply_to }: Message): boolean => gone.has(id) || gone.has(reply_to ?? 0)
  for (const [chat, messages] of S.msgCache ?? []) if (!chatId || chat === chatId) S.msgCache!.set(chat, without(messages))
  for (const key of chatId ? [chatId] : await offKeys('msgs') ?? []) {
    await offChange<StoredThread>('msgs', key, thread => thread?.list.some(concerned) ? { ...thread, list: without(thread.list) } : undefined)
  }
}

export async function forgetThread(chatId: number): Promise<void> {
  S.msgCache?.delete(chatId)
  await offDel('msgs', chatId)
}
