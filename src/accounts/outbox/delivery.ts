// One attempt to hand a message to the server.
import { app } from '../../core/app'
import { means } from '../../core/pure/server-words'
import { S } from '../../core/state'
import { EVERY_CHAT, type Wait } from '../../core/why-waiting'
import { isSecret } from '../sealing/kinds'
import { rememberReaders } from '../sealing/sealed-here'
import type { OutboxItem, SendAck, SendOutcome, SendPayload } from '../types'

const ANSWER_MS = 15_000
const LONGEST_WAIT = 3600
/** After this the server surely takes it. */
const SPARE_MS = 300

const NOT_SENT = 'ارسال نشد'
const REFUSALS: Record<string, string> = {
  forbidden: 'اجازهٔ ارسال در این گفتگو را نداری',
  'bad-enc': 'پیام خیلی طولانی است',
  empty: 'پیام خالی است',
}

/** Names a message from the moment it is composed: the server stores one for each name, however often it is sent. */
export function newCid(): string {
  return Date.now().toString(36) + Math.random().toString(36).slice(2, 10)
}

/** The words for a refusal; the server's own sentence is shown as it is. */
function sendErrText(code?: string): string {
  // Whoever was taken out of a group while they were offline hears of it here first.
  if (means('gone', code)) return 'این گفتگو دیگر در دسترس نیست'
  return /[\u0600-\u06FF]/.test(code ?? '') ? code! : (REFUSALS[code ?? ''] ?? NOT_SENT)
}

/** Messages that have left and wait for an answer, each with what settles it. */
export const _inflight = new Map<string, () => void>()

export function linked(): boolean {
  return !!S.socket?.connected
}

/** What the last tries have met, by chat. */
export const _met = new Map<number, Wait>()

export function meet(chatId: number, what: Wait['for'], seconds: number): void {
  _met.set(chatId, { for: what, until: performance.now() + seconds * 1000 + SPARE_MS })
}

/** Emits at once or not at all: nothing stays behind in the link that could go out later. */
export async function emitSend(payload: SendPayload, ms: number = ANSWER_MS): Promise<SendOutcome> {
  if (!linked()) return { retry: true }
  // Whatever way it came: nothing goes open into a secret chat.
  if (isSecret(payload.chat_id) && !payload.enc) return { error: NOT_SENT }
  let settle!: () => void
  // The user's own message coming back from the server is as good as an answer.
  const echo = new Promise<SendAck>(resolve => {
    settle = () => resolve({})
  })
  _inflight.set(payload.cid, settle)
  rememberReaders(payload.keys, payload.chat_id)
  try {
    return outcomeOf(payload.chat_id, await Promise.race([app.emitAck<SendAck>('message:send', payload, ms), echo]))
  } finally {
    if (_inflight.get(payload.cid) === settle) _inflight.delete(payload.cid)
  }
}

/** Changes a stored message's words: at once or not at all, like a send. */
export async function emitEdit(
  { id, made_at }: NonNullable<OutboxItem['edits']>,
  { chat_id, text, enc, body, keys }: SendPayload,
): Promise<SendOutcome> {
  if (!linked()) return { retry: true }
  rememberReaders(keys, chat_id)
  const outcome = outcomeOf(
    chat_id,
    await app.emitAck<SendAck>('message:edit', { id, ...(enc ? { enc, body, keys } : { text }), made_at }),
  )
  return 'error' in outcome && outcome.error === NOT_SENT ? { error: 'ویرایش نشد' } : outcome
}

function outcomeOf(chatId: number, answer?: SendAck | null): SendOutcome {
  const { error, retry_after, code } = answer ?? {}
  if (!error) return { ok: true, res: answer ?? {} }
  if (error === 'offline') return { retry: true }
  if (retry_after && retry_after > 0) {
    const after = Math.min(retry_after, LONGEST_WAIT)
    if (code === 'slowmode') meet(chatId, code, after)
    else meet(EVERY_CHAT, 'rate', after)
    return { retry: true, after, code: code ?? '', error }
  }
  return { error: sendErrText(error) }
}
