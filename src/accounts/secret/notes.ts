// Which sealed texts this device has seen in a secret chat, kept beside its key.
import { deviceMemory } from '../../core/device'
import { fromBase64, toBase64 } from '../../core/pure/bytes'
import { S } from '../../core/state'
import { changePair, type StoredPair } from './keys'

/** Which message each sealed text is, and who wrote it, by its initialisation vector, in the order in which they came. 0 is still on its way, -1 was deleted. */
export type Notes = Map<string, readonly [id: number, by: number]>

export interface Book {
  notes: Notes
  /** By message, its newest text. */
  latest: Map<number, string>
  /** The chat has words from before there were notes. */
  older?: boolean
  /** There are no notes yet. */
  empty?: boolean
  changed?: boolean
}

const bookOf = (notes: Notes, more: Partial<Book>): Book => ({
  notes,
  latest: new Map([...notes].map(([iv, [id]]) => [id, iv])),
  ...more,
})

export function ivOf(sealed?: string): string {
  // The same bytes can be written in several ways.
  try {
    return toBase64(fromBase64((JSON.parse(sealed ?? '') as { iv: string }).iv))
  } catch {
    return '' /* not sealed */
  }
}

export function note(book: Book, iv: string, id: number, by: number): void {
  if (book.notes.get(iv)?.[0] === id) return
  book.changed = true
  book.notes.delete(iv)
  book.notes.set(iv, [id, by])
  book.latest.set(id, iv)
}

/** What a full phone's database didn't take, by chat: it holds in this page, and goes in with the next note. */
const unwritten = new Map<number, Notes>()

/** Reads the chat's notes and writes what `use` changes in them, in one step: several tabs add to each other. */
export async function withNotes<T>(chatId: number, use: (book: Book) => T): Promise<T> {
  let used: { book: Book; answer: T } | undefined
  const open = (pair?: StoredPair): StoredPair | undefined => {
    const missing = unwritten.get(chatId)
    const book = pair?.notes
      ? bookOf(withOwn(new Map([...pair.notes, ...(missing ?? [])]), unnoted(chatId)), {
          older: pair.older,
          changed: !!missing,
        })
      : bookOf(new Map(), { older: true, empty: true })
    used = { book, answer: use(book) }
    return pair && book.changed && !book.empty ? { ...pair, notes: book.notes, older: book.older } : undefined
  }
  if (await changePair(chatId, open)) unwritten.delete(chatId)
  else if (used?.book.changed) unwritten.set(chatId, used.book.notes)
  // A device without storage has no notes.
  if (!used) open()
  return used!.answer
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
