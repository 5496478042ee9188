// What a message is made of, read from what a client sends and checked for the chat it goes to.
import type { MessageType } from '../../src/conversation/types'
import { kindOf, MESSAGE_TYPES } from '../../src/core/pure/message-kinds'
import { accountOf, type Account } from '../accounts/accounts'
import { Refusal } from '../ground/api'
import { fields, flag, id, listOf, maybe, oneOf, text, whole, type Check, type Read } from '../ground/checks'
import { seconds } from '../ground/clock'
import { chatOf, isSealed, peerIn, sees, type Chat } from './chats'
import { fileAt, plainName } from '../ground/files'
import { messageOf, type NewMessage, type StoredMessage } from './message-records'
import { sealedContent, sealedFields } from './sealing'
import { isSharedPicture } from './stickers'
import { maySeeStory, storyWithFile } from '../stories/audience'
import { storyOf } from '../stories/records'

const isFile = (type: MessageType): boolean => kindOf(type).seals === 'file'
export const isMedia = (type: MessageType): boolean => isFile(type) || type === 'sticker'

/** Seconds, with a fraction. */
const length: Check<number> = value =>
  typeof value === 'number' && value >= 0 && value <= 86_400 ? value : whole()(value)

const pollFields = fields({
  n: maybe(whole(2, 10)),
  question: maybe(text(1000)),
  options: maybe(listOf(text(500, 1), 10)),
  multiple: maybe(flag),
})

export const sendFields = {
  ...sealedFields,
  chat_id: id,
  type: maybe(oneOf(...MESSAGE_TYPES.filter(type => type !== 'service'))),
  cid: maybe(text(100)),
  text: maybe(text(100_000)),
  enc: maybe(flag),
  reply_to: maybe(id),
  ttl: maybe(oneOf(10, 60, 3600, 86_400)),
  story_id: maybe(id),
  file_path: maybe(text(300)),
  file_name: maybe(text(1000)),
  duration: maybe(length),
  view_ttl: maybe(oneOf(0, -1, 5, 15, 60)),
  thumb: maybe(text(20_000)),
  waveform: maybe(text(20_000)),
  w: maybe(whole(1, 100_000)),
  h: maybe(whole(1, 100_000)),
  forward_of: maybe(id),
  forward_src_id: maybe(id),
  poll: maybe(pollFields),
}
export type Given = Read<typeof sendFields>
type Content = Omit<NewMessage, 'chat_id' | 'sender_id'>

/** The words of an open message. */
export function plainText(words = ''): string {
  if (words.length > 12_000) throw new Refusal('پیام خیلی طولانی است — آن را در چند پیام بفرست')
  return words
}

/** A secret message that nobody reads goes too, a week later than it would have. */
const UNREAD_FOR = 7 * 86_400

/** What a message that is written now takes over of its secret chat's timer. */
export function burning({ secret }: Chat): Pick<NewMessage, 'burn_after' | 'expires_at'> {
  return secret?.ttl ? { burn_after: secret.ttl, expires_at: seconds() + UNREAD_FOR + secret.ttl } : {}
}

/** A message answers another one of the same chat. */
export const answering = (chat: Chat, reply_to = 0): { reply_to?: number } =>
  messageOf(reply_to)?.chat_id === chat.id ? { reply_to } : {}

export function contentOf(chat: Chat, me: Account, given: Given): Content {
  const { reply_to, ttl, story_id } = given
  if (chat.secret && (given.forward_of || given.forward_src_id))
    throw new Refusal('در چتِ مخفی نمی‌توان پیام فوروارد کرد')
  return {
    ...(given.forward_of
      ? copyOf(chat, me, given.forward_of)
      : {
          ...ownContent(chat, me, given),
          ...(given.forward_src_id && { forward: sourceOf(chat, me, readable(me, given.forward_src_id)) }),
        }),
    ...answering(chat, reply_to),
    ...(story_id && repliesTo(chat, me, story_id) && { story_id }),
    // A time of its own comes before the chat's timer.
    ...(ttl ? { expires_at: seconds() + ttl } : burning(chat)),
  }
}

function ownContent(chat: Chat, me: Account, given: Given): Content {
  const type = given.type ?? 'text'
  if (!isSealed(chat)) return openContent(type, given)
  if (chat.secret && (kindOf(type).seals !== 'text' || !given.enc))
    throw new Refusal('در چتِ مخفی فعلاً فقط پیامِ متنی فرستاده می‌شود')
  if (given.enc) {
    const { n = 0, multiple = false } = given.poll ?? {}
    if (type === 'poll' && !n) throw new Refusal('سؤال و حداقل ۲ گزینه لازم است')
    return {
      type,
      ...sealedContent(chat, me, given),
      ...(isFile(type) && fileContent(type, given)),
      // The words are inside the seal; numbers stand for them here.
      ...(type === 'poll' && {
        poll: {
          question: '',
          options: Array.from({ length: n }, (_, index) => String(index + 1)),
          multiple,
          votes: {},
        },
      }),
    }
  }
  if (isCallLog(chat, type, given)) return { type, text: given.text!, duration: given.duration }
  // A sticker is a file that everybody has, so its path tells nobody anything.
  if ((type === 'sticker' || type === 'image') && !given.text && isSharedPicture(given.file_path))
    return { type, text: '', file_path: given.file_path }
  // A story that is passed on stays the open file that it is here already.
  if ((type === 'image' || type === 'video') && storyWithFile(me, given.file_path))
    return { type, text: plainText(given.text), ...fileContent(type, given) }
  throw new Refusal('این گفتگو فقط پیامِ رمزشده می‌پذیرد — برنامه را به‌روز کن')
}

/** A reply to a story reaches its owner, from somebody who may see it. */
function repliesTo(chat: Chat, me: Account, id: number): boolean {
  const story = storyOf(id)
  return !!story && peerIn(chat, me.id)?.id === story.owner && maySeeStory(story, me)
}

function isCallLog(chat: Chat, type: MessageType, given: Given): boolean {
  return (
    chat.type === 'private' &&
    type === 'call' &&
    /^(voice|video)(-missed(-declined|-cancelled|-failed)?)?$/.test(given.text ?? '')
  )
}

/** A channel's post. */
function openContent(type: MessageType, given: Given): Content {
  if (given.enc || type === 'call') throw new Refusal('پستِ کانال رمز نمی‌شود')
  const words = plainText(given.text)
  if (type === 'sticker' || (type === 'image' && isSharedPicture(given.file_path))) {
    if (!isSharedPicture(given.file_path)) throw new Refusal('این استیکر پیدا نشد')
    return { type, text: words, file_path: given.file_path }
  }
  if (isFile(type)) return { type, text: words, ...fileContent(type, given) }
  if (type === 'poll') {
    const { question, options = [], multiple = false } = given.poll ?? {}
    if (!question || options.length < 2) throw new Refusal('سؤال و حداقل ۲ گزینه لازم است')
    return { type, text: words || `📊 ${question}`, poll: { question, options, multiple, votes: {} } }
  }
  if (!words.trim()) throw new Refusal('empty')
  return { type, text: words }
}

/** Of a sealed file only its size is known here: its name, its shape and its preview are inside the seal. */
function fileContent(type: MessageType, given: Given): Partial<StoredMessage> {
  const file = fileAt(given.file_path ?? '')
  if (!file) throw new Refusal('فایلِ این پیام پیدا نشد — دوباره بفرست')
  const { enc, file_path, duration, view_ttl, thumb, waveform, w, h } = given
  return {
    file_path,
    file_size: file.size,
    duration,
    file_name: enc ? 'file' : plainName(given.file_name || file.name),
    ...(view_ttl && kindOf(type).once && { view_ttl }),
    ...(!enc && {
      ...(thumb && /^data:image\/jpeg;base64,[\w+/=]{1,3900}$/.test(thumb) && { thumb }),
      ...(waveform && waveform.length < 1200 && { waveform }),
      ...(w && h && { w, h }),
    }),
  }
}

/** A message that somebody may pass on. */
function readable(me: Account, id: number): StoredMessage {
  const message = messageOf(id)
  const mine = message && chatOf(message.chat_id)?.members[me.id]
  if (!message || !mine || !sees(mine, me.id, message)) throw new Refusal('پیام پیدا نشد')
  if (chatOf(message.chat_id)!.secret) throw new Refusal('پیامِ چتِ مخفی قابل فوروارد نیست')
  if (message.type === 'poll') throw new Refusal('نظرسنجی قابل فوروارد نیست')
  if (message.view_ttl) throw new Refusal('رسانهٔ یک‌بارمصرف قابل فوروارد نیست')
  if (message.type === 'service' || message.type === 'call') throw new Refusal('این پیام قابل فوروارد نیست')
  return message
}

/** The server can copy only what it can read; a sealed message is sealed again by whoever passes it on. */
function copyOf(chat: Chat, me: Account, id: number): Content {
  const source = readable(me, id)
  if (source.enc) throw new Refusal('این پیام رمز شده است — دوباره امتحان کن')
  const { type, text, file_path, file_name, file_size, duration, thumb, waveform, w, h } = source
  return {
    type,
    text,
    file_path,
    file_name,
    file_size,
    duration,
    thumb,
    waveform,
    w,
    h,
    forward: sourceOf(chat, me, source),
  }
}

/** Where words come from that go into a chat. What writers of a channel take there of their own is the channel's. */
function sourceOf(to: Chat, me: Account, source: StoredMessage): StoredMessage['forward'] {
  const from = source.forward ?? originOf(source)
  return to.type === 'channel' && from.type === 'user' && from.id === me.id ? undefined : from
}

function originOf({ chat_id, sender_id }: StoredMessage): NonNullable<StoredMessage['forward']> {
  const chat = chatOf(chat_id)!
  if (chat.type === 'channel') return { name: chat.title, type: 'channel', ...(chat.is_public && { id: chat.id }) }
  const author = accountOf(sender_id)
  return author ? { name: author.display_name, type: 'user', id: author.id } : { name: 'یک کاربر', type: 'user' }
}
