// What counts in a secret chat: the words that its two devices have sealed, each once and from whoever sealed them. Anything else may be the server's own.
import { deviceMemory } from '../../core/device'
import { fromBase64, toBase64 } from '../../core/pure/bytes'
import { S } from '../../core/state'
import { isEmoji } from '../../core/ui/emoji'
import { changePair, type StoredPair } from './keys'
import { personIn } from './person'
import type { Fact } from '../../conversation/history/known'
import type { Message } from '../../conversation/types'

/** Which message each sealed text is, and who wrote it, by its initialisation vector. 0 is still on its way, -1 was deleted. */
export type Notes = Map<string, readonly [id: number, by: number]>

/** `older`: the chat has words from before there were notes. */
interface Book {
  notes: Notes
  older?: boolean
  changed?: boolean
}

const TYPES = /^(text|location|contact|service)$/
/** Whatever else a message may carry never comes from a secret chat's devices. */
const FIELDS = (
  'id sender_id sender_name created_at type text enc client_id edited_at read delivered expires_at reactions ' +
  'reply_to reply_sender reply_type reply_text reply_enc'
).split(' ') as (keyof Message)[]

const recordIn = (text?: string): { iv?: string; k?: unknown } => Object(JSON.parse(text ?? '')) as object

function ivOf(sealed?: string): string {
  // The same bytes can be written in several ways.
  try {
    return toBase64(fromBase64(recordIn(sealed).iv!))
  } catch {
    return '' /* not sealed */
  }
}

/** A line that nobody wrote says what has happened, in the app's own words. */
function lineOf(text: string): string {
  try {
    return JSON.stringify({ k: recordIn(text).k })
  } catch {
    return '{}'
  }
}

function note(book: Book, iv: string, id: number, by: number): void {
  book.changed ||= book.notes.get(iv)?.[0] !== id
  book.notes.set(iv, [id, by])
}

/** The message as far as it counts, or nothing. */
function countedIn(book: Book, chatId: number, message: Message): Message | undefined {
  const { id, sender_id: by, type, reply_to, reply_enc } = message
  const me = S.me!
  const other = personIn(chatId)?.title ?? S.secret!.get(chatId)?.peer?.display_name
  const nameOf = (writer: number): string | undefined => (writer === me.id ? me.display_name : other)
  if (!TYPES.test(type)) return undefined
  if (type !== 'service') {
    const iv = message.enc ? ivOf(message.text) : ''
    // One's own words were noted when they were sealed.
    const [known, writer] = book.notes.get(iv) ?? [0, by !== me.id || book.older ? by : 0]
    if (!iv || writer !== by || (known && known !== id)) return undefined
    note(book, iv, id, by)
  }
  const counted = {
    ...Object.fromEntries(FIELDS.filter(name => name in message).map(name => [name, message[name]])),
    chat_id: chatId,
  } as Message
  const [quoted = reply_to, writer] = book.notes.get(ivOf(message.reply_text)) ?? []
  // Names and reactions are places for words too.
  if (counted.sender_name) counted.sender_name = nameOf(by)
  if (counted.reactions) {
    const told = counted.reactions.filter(({ emoji }) => isEmoji(emoji))
    // Each of the two has one: out of many, digits and flags would make words.
    counted.reactions = [true, false].flatMap(own => {
      const one = told.find(({ user_id }) => (user_id === me.id) === own)
      return one ? { emoji: one.emoji, user_id: one.user_id, display_name: nameOf(one.user_id) } : []
    })
  }
  if (type === 'service') counted.text = lineOf(counted.text)
  if (reply_to && !(reply_enc && quoted === reply_to))
    Object.assign(counted, { reply_sender: '', reply_text: '', reply_enc: 0 })
  else if (writer) counted.reply_sender = nameOf(writer)
  // Words that this device doesn't have: one of the two wrote them.
  else if (reply_to) counted.reply_sender = [me.display_name, other].find(name => name === message.reply_sender) ?? ''
  return counted
}

/** What a full phone's database didn't take, by chat: it holds in this page, and goes in with the next note. */
const unwritten = new Map<number, Notes>()

/**
 * What the server tells of a secret chat, as far as it counts. `known` are the messages that this device has. `unknown` is what
 * stands for one in the user's name that this device hasn't sealed: the server has made it up, or the device was restored from an older copy.
 */
export async function proven(
  chatId: number,
  told: readonly Fact[],
  known: () => readonly Message[] = () => [],
  unknown?: (message: Message) => Message,
): Promise<readonly Fact[]> {
  let facts: readonly Fact[] | undefined
  let changed: Notes | undefined
  const prove = (pair?: StoredPair): StoredPair | undefined => {
    const missing = unwritten.get(chatId)
    const book: Book = pair?.notes
      ? {
          notes: withOwn(missing ? new Map([...pair.notes, ...missing]) : pair.notes, unnoted(chatId)),
          older: pair.older,
          changed: !!missing,
        }
      : { notes: new Map(), older: true }
    const counted = (message: Message): Message | undefined => countedIn(book, chatId, message)
    if (!pair?.notes) known().forEach(counted)
    const isUnknown = ({ sender_id, enc, text }: Message): boolean =>
      sender_id === S.me!.id && !!enc && !!ivOf(text) && !book.notes.has(ivOf(text))
    facts = told.map(fact => {
      if (typeof fact !== 'function')
        return fact.list
          ? {
              ...fact,
              list: fact.list.flatMap(
                message => counted(message) ?? (unknown && isUnknown(message) ? unknown(message) : []),
              ),
            }
          : fact
      const change = (message: Message): Message | null => {
        const now = fact(message)
        return now && now !== message ? (counted(now) ?? message) : now
      }
      // Deleted words never come back, nor what they said before an edit.
      const gone = new Set(
        known()
          .filter(message => !change(message))
          .map(({ id }) => id),
      )
      if (gone.size) for (const [iv, [id]] of book.notes) if (gone.has(id)) note(book, iv, -1, 0)
      return change
    })
    if (book.changed) changed = book.notes
    return pair && book.changed && (pair.notes || known().length)
      ? { ...pair, notes: book.notes, older: book.older }
      : undefined
  }
  if (await changePair(chatId, prove)) unwritten.delete(chatId)
  else if (changed) unwritten.set(chatId, changed)
  // A device without storage has no notes.
  if (!facts) prove()
  return facts!
}

export async function provenMessage(chatId: number, message: Message): Promise<Message | undefined> {
  const [fact] = await proven(chatId, [{ from: message.id, to: message.id, list: [message] }])
  return typeof fact === 'object' ? fact.list![0] : undefined
}

/** What a full phone's database didn't take of one's own words: without a note they would never be seen here again. */
const placeOf = (chatId: number): string => `sealed:${chatId}`
const unnoted = (chatId: number): string[] => deviceMemory.json<string[]>(placeOf(chatId)) ?? []

function withOwn(notes: Notes, ivs: readonly string[]): Notes {
  for (const iv of ivs) if (!notes.has(iv)) notes.set(iv, [0, S.me!.id])
  return notes
}

/** Called before it leaves this device. */
export async function noteSealed(chatId: number, body: string): Promise<void> {
  const ivs = [...unnoted(chatId), ivOf(body)]
  if (await changePair(chatId, pair => pair?.notes && { ...pair, notes: withOwn(pair.notes, ivs) }))
    deviceMemory.del(placeOf(chatId))
  else deviceMemory.setJson(placeOf(chatId), ivs)
}
