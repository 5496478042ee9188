// Opens sealed messages where they enter the app, so that everything behind it sees plain words.
import { inBatches } from '../../core/batches'
import { outside } from '../../core/i18n/lang'
import { safeNum } from '../../core/safe'
import { S } from '../../core/state'
import { withoutTurns } from '../../core/text'
import { e2eeAskRetry } from './ask-retry'
import { E2EE } from '../keys/e2ee'
import { E2EE_MEDIA_TYPES, thField, validWaveform } from './media-fields'
import { e2eeMediaAdopt, e2eeMediaCached } from './sealed-media'
import { SECRET } from '../secret/keys'
import { secretChatsFromDevice } from '../secret/list'
import { isSecret } from './kinds'
import type { Message } from '../../conversation/types'

declare module '../../core/state' {
  interface State {
    /** This device holds the account's current key. */
    e2eeReady?: boolean
  }
}

/** This device has no key for it. */
export const E2EE_LOCK = 'این پیام روی این گوشی باز نمی‌شود'
/** The account's key is open and still doesn't fit. */
export const E2EE_FAIL = 'قابلِ باز کردن نیست'
const SECRET_LOCK = '🔒 روی این دستگاه قابل خواندن نیست'

/**
 * Puts the words in place of the sealed text. What was sealed stays beside them,
 * so the same records can be opened again once a key has come.
 */
export async function e2eeDecryptMessages<T>(messages: T): Promise<T> {
  if (Array.isArray(messages)) await inBatches(messages as Message[], openMessage)
  return messages
}

async function openMessage(message: Message): Promise<void> {
  if (message.enc) {
    message._cipher ??= message.text
    message._enc = true
  }
  if (message.reply_enc) message._replyCipher ??= message.reply_text ?? ''
  // A sealed message without a key of its own is from a secret chat. Right after a start the list of those may not be loaded yet.
  if (message.enc && !message.enc_key) await secretChatsFromDevice()
  if (isSecret(message.chat_id)) return openSecret(message, Number(message.chat_id))
  await Promise.all([message.enc && openBody(message), message.reply_enc && openQuote(message)])
}

async function openBody(message: Message): Promise<void> {
  const key = message.enc_key
  if (!key || (!S.e2eeReady && !E2EE.hasOld())) return notOpened(message, E2EE_LOCK)
  const words = await E2EE.decrypt(message._cipher!, key).catch(() => null)
  // Sealed again meanwhile: whoever brought the new key opens it with that.
  if (message.enc_key !== key) return
  if (words === null) {
    notOpened(message, S.e2eeReady ? E2EE_FAIL : E2EE_LOCK)
    if (S.e2eeReady) e2eeAskRetry(message)
    return
  }
  if (E2EE_MEDIA_TYPES.has(message.type)) describeFile(message, words)
  else if (message.type === 'poll') wordPoll(message, words)
  else message.text = words
  message._dec = true
}

function notOpened(message: Message, notice: string): void {
  message.text = outside.words(notice)
  message._dec = false
}

/** The file stays where it is until somebody looks at it. */
function describeFile(message: Message, words: string): void {
  const { cap, name, w, h, wf, th, fk, fiv } = fieldsOf(words)
  message.text = textOf(cap)
  if (textOf(name)) message.file_name = withoutTurns(textOf(name))
  if (safeNum(w) > 0 && safeNum(h) > 0) Object.assign(message, { w: safeNum(w), h: safeNum(h) })
  message.waveform = validWaveform(wf) ?? message.waveform
  message.thumb = thField(th).th ?? message.thumb
  message._encFile = textOf(fk) && textOf(fiv) ? { fk: textOf(fk), fiv: textOf(fiv) } : null
  e2eeMediaAdopt(message)
  e2eeMediaCached(message)
}

function wordPoll(message: Message, words: string): void {
  const { q, o } = fieldsOf(words)
  message._pollText = { q: textOf(q), o: Array.isArray(o) ? o.map(textOf) : [] }
  message.text = `📊 ${message._pollText.q}`
  e2eePollApply(message)
}

/** The server counts the votes on numbered placeholders; here they get their words back. The sealed record may hold the same poll, so that one stays as it is. */
export function e2eePollApply(message: Message): void {
  const { _pollText: words, poll } = message
  if (words && poll)
    message.poll = {
      ...poll,
      question: words.q,
      options: poll.options.map((option, at) => ({ ...option, text: words.o[at] ?? option.text })),
    }
}

async function openQuote(message: Message): Promise<void> {
  const key = message.reply_key
  const words = key && S.e2eeReady ? await E2EE.decrypt(message._replyCipher!, key).catch(() => null) : null
  message.reply_text = words === null ? outside.words(E2EE_LOCK) : e2eeQuoteText(message.reply_type, words)
}

async function openSecret(message: Message, id: number): Promise<void> {
  const open = (sealed: string): Promise<string | null> =>
    SECRET.decrypt(id, S.secret!.get(id)?.peer_pub, sealed).catch(() => null)
  if (message.enc) {
    message._secret = true
    const words = await open(message._cipher!)
    message.text = words ?? outside.words(SECRET_LOCK)
    message._secretOk = words !== null
  }
  if (message.reply_enc) {
    const words = await open(message._replyCipher!)
    message.reply_text = words === null ? outside.words(E2EE_LOCK) : e2eeQuoteText(message.reply_type, words)
  }
}

/** What a quote shows of the message it answers. */
export function e2eeQuoteText(type: string | undefined, words: string): string {
  if (type === 'poll') {
    const question = textOf(fieldsOf(words).q)
    return question && `📊 ${question}`
  }
  return E2EE_MEDIA_TYPES.has(type ?? '') ? textOf(fieldsOf(words).cap) : words
}

/** Another person's device wrote this; what doesn't read counts as empty. */
function fieldsOf(words: string): Record<string, unknown> {
  try {
    return Object(JSON.parse(words)) as Record<string, unknown>
  } catch {
    return {}
  }
}
function textOf(value: unknown): string {
  return typeof value === 'string' ? value : ''
}
