// The server can't read a sealed message, so whoever edits one or passes it on seals it again.
import { app } from '../../core/app'
import { S } from '../../core/state'
import { toast } from '../../core/ui/toast'
import { madeNow } from '../../core/waiting-choices'
import { linked, newCid } from './delivery'
import { outboxAdd, outboxFail, outboxFlush, outboxSent, sendWaiting } from './outbox'
import { outboxAll, outboxDrop } from './outbox-list'
import { refusalOf, unsealed } from './send'
import { E2EE_REQUIRED, isSecret } from '../sealing/kinds'
import { E2EE_MEDIA_TYPES, thField, wfField } from '../sealing/media-fields'
import type { Chat } from '../../chats/types'
import type { Message } from '../../conversation/types'
import type { OutboxItem, SendPayload } from '../types'

const NOT_FORWARDED = 'فوروارد نشد'
const PATIENCE_MS = 4000

/**
 * Changes a message's words. Without a network the change waits, as a new message does. False when the message keeps its old
 * words, and the user has been told why.
 */
export async function e2eeEditText(chat: Chat, message: Message, text: string): Promise<boolean> {
  const sealedFile = E2EE_REQUIRED(chat) && E2EE_MEDIA_TYPES.has(message.type)
  const words = sealedFile ? describe(message, text) : text
  const refusal =
    sealedFile && !message._encFile ? 'توضیحِ این فایل روی این دستگاه قابل ویرایش نیست' : refusalOf(chat, words)
  if (refusal) {
    toast(refusal)
    return false
  }
  const edit = await queueEdit(chat, message, text, words)
  if (!edit) return false
  if (!linked()) toast('با وصل شدن اینترنت ویرایش می‌شود')
  // The change is safe in the queue, so nobody has to wait for a slow link.
  return Promise.race([
    refusedAtOnce(edit).then(refused => !refused),
    new Promise<true>(resolve => {
      setTimeout(() => resolve(true), PATIENCE_MS)
    }),
  ])
}

async function refusedAtOnce(edit: OutboxItem): Promise<boolean> {
  const outcome = await sendWaiting(edit)
  if (outcome?.ok) await outboxSent(edit, outcome.res)
  else if (outcome?.retry) void outboxFlush()
  else if (outcome) {
    await outboxFail(edit.cid, outcome.error)
    toast(outcome.error)
    return true
  }
  return false
}

/** The newest change of a message takes the place of one that still waits. */
async function queueEdit(
  chat: Chat,
  { id, text: before, type, expires_at }: Message,
  text: string,
  words: string,
): Promise<OutboxItem | null> {
  const sealedLater = unsealed(chat, words)
  const earlier = (await outboxAll()).filter(item => item.edits?.id === id)
  const edits = { id, before: earlier[0]?.edits?.before ?? before, ...madeNow(), ...(expires_at && { fleeting: true }) }
  const edit = await outboxAdd({ chat_id: chat.id, type, cid: newCid(), ...(!sealedLater && { text }) }, text, type, {
    unsealed: sealedLater,
    edits,
  })
  if (edit) for (const { cid } of earlier) await outboxDrop(cid)
  return edit
}

/** What is sealed of a file's message. The file's only key is in here, so a new caption brings it along. */
function describe({ _encFile, file_name, w = 0, h = 0, waveform, thumb }: Message, caption: string): string {
  return JSON.stringify({
    ..._encFile,
    cap: caption,
    name: file_name || 'file',
    ...(w > 0 && h > 0 && { w, h }),
    ...wfField(waveform),
    ...thField(thumb),
  })
}

/**
 * Passes a message on to another chat: the copy is in the queue once this settles, so neither a lost link nor a killed app stops
 * half of a selection. Answers nothing then, else the words to show.
 */
export async function e2eeForward(targetId: number, message?: Message, cid = newCid()): Promise<string> {
  const target = S.chats.find(chat => chat.id === targetId)
  if (!message || !target) return NOT_FORWARDED
  const copy = notForwarded(message, target) || copyFor(target, message)
  if (typeof copy === 'string') return copy
  const { unsealed: sealedLater, ...payload } = copy
  const waits = await outboxAdd(
    { chat_id: target.id, ...payload, cid },
    message.type === 'text' ? message.text : app.previewText(message),
    'text',
    { unsealed: sealedLater },
  )
  if (!waits) return NOT_FORWARDED
  void outboxFlush()
  return ''
}

function notForwarded(message: Message, target: Chat): string {
  if (message.type === 'poll') return 'نظرسنجی قابل فوروارد نیست'
  if (message.view_ttl) return 'رسانهٔ یک‌بارمصرف قابل فوروارد نیست'
  if (message._secret || isSecret(message.chat_id)) return 'پیامِ چتِ مخفی قابل فوروارد نیست'
  return target.secret || isSecret(target.id) ? 'در چتِ مخفی نمی‌توان پیام فوروارد کرد' : ''
}

/** What goes to the target's readers; a text says why nothing does. */
function copyFor(target: Chat, message: Message): (Partial<SendPayload> & Pick<OutboxItem, 'unsealed'>) | string {
  const { id, type, text, file_size, duration, _cipherFile } = message
  if (!message._enc) return { forward_of: id }
  const isFile = E2EE_MEDIA_TYPES.has(type)
  if (isFile ? !message._encFile || !_cipherFile : !message._dec) return NOT_FORWARDED
  const sealedLater = unsealed(target, isFile ? describe(message, text || '') : text)
  if (!sealedLater) return 'این پیام به این گفتگو فوروارد نمی‌شود'
  return {
    type,
    forward_src_id: id,
    unsealed: sealedLater,
    // The sealed file itself stays where it is.
    ...(isFile && {
      file_path: _cipherFile!,
      file_name: 'file',
      ...(file_size && { file_size }),
      ...(duration && { duration }),
    }),
  }
}
