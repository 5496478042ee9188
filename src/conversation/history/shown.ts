// Which part of the open chat's history is on screen, and what of it may count as read.
import type { Message } from '../types'
import type { Chat } from '../../chats/types'
import type { Held } from './device'
import { placeOf, rangeAt, type Range } from './known'
import { S } from '../../core/state'

export interface View {
  chatId: number
  held: Held
  /** The oldest message that is drawn. */
  from: number
  records: readonly Message[]
  /** The same, opened. */
  messages: readonly Message[]
  whole: readonly Range[]
  /** Something is known of the chat and stands there, if only that it is empty: whatever comes now is news. */
  begun?: boolean
  /** A key has come: what is drawn may open now. */
  unlocked?: boolean
  /** The clock's setting when it was last seen which messages are over. */
  lookedAt?: number
}

export let view: View | undefined
export function show(next: View | undefined): void {
  view = next
}

/** Whether the open chat's message is here, or known to be gone. */
export const isPlaceKnown = (id: number): boolean => !!rangeAt(view?.held.thread.whole ?? [], id)

/** What the user has deleted here. The history keeps it until the server tells that it is gone, but nobody sees it. */
export const deleting = new Set<number>()

/** Nobody is called for a line such as "Sara joined", or about a call that one took or refused. */
export const countsAsNew = ({ sender_id, type, text }: Message): boolean =>
  sender_id !== S.me?.id && type !== 'service' && (type !== 'call' || /missed(-cancelled)?$/.test(text ?? ''))

const isUnread = (message: Message, read: number): boolean => message.id > read && countsAsNew(message)

/** How many of these wait for somebody who has read up to there. */
export const unreadIn = (messages: readonly Message[], read: number): number =>
  messages.filter(message => isUnread(message, read)).length

type Gap = [above: number, below: number]

/** Where messages are missing between two that are drawn, or before the unread ones. */
export function gapsShown(): Gap[] {
  const { records = [], whole = [] } = view ?? {}
  const unread = gapBeforeUnread()
  const gaps = whole.slice(1).flatMap(([from]): Gap[] => {
    const at = placeOf(records, from)
    const above = records[at - 1]
    const below = records[at]
    return above && below && rangeAt(whole, above.id) !== rangeAt(whole, below.id) ? [[above.id, below.id]] : []
  })
  return unread && !gaps.some(([above]) => above === unread[0]) ? [...gaps, unread] : gaps
}

/** While the first unread message isn't drawn: between which two it is missing, 0 and Infinity at the thread's ends. */
export function gapBeforeUnread(): Gap | undefined {
  const read = S.unreadFrom
  if (!view?.records.length || !read) return undefined
  const {
    records,
    whole,
    held: {
      thread: { list },
      live = 0,
    },
  } = view
  const first = list.find(message => isUnread(message, read))
  // The list names the newest.
  const begins = first
    ? (rangeAt(whole, first.id)?.[0] ?? first.id)
    : live < (S.activeChat?.last_message?.id ?? 0)
      ? Infinity
      : 0
  if (begins <= read + 1 && !(first && first.id < records[0]!.id)) return undefined
  const at = placeOf(records, begins)
  return [records[at - 1]?.id ?? 0, records[at]?.id ?? Infinity]
}

/** What the server's list has said over this link. An older one knows nothing of what was missed, and the rows on screen go on with what comes live. */
let counts: Map<number, { read: number; newest: number; unread: number }> | undefined

/** Takes the unread counts of the server's list, or forgets them when a link begins. True for the first list after that. */
export function unreadCounted(chats?: readonly Chat[]): boolean {
  const first = !!chats && !counts
  counts =
    chats &&
    new Map(
      chats.map(({ id, last_read_message_id: read = 0, last_message, unread = 0 }) => [
        id,
        { read, newest: last_message?.id ?? 0, unread },
      ]),
    )
  return first
}

/** The newest message that the reader has come to, as far as this device knows. */
export function readSoFar({ id, last_read_message_id = 0 }: Chat): number {
  return Math.max(last_read_message_id, S.readSent.get(id) ?? 0)
}

/** How many messages of the open chat wait for their reader. While some of them are missing here only the list knows. */
export function countUnread(): number {
  const chat = S.chats.find(({ id }) => id === view?.chatId)
  if (!view || !chat) return 0
  const { list, whole } = view.held.thread
  const read = readSoFar(chat)
  const newest = list[list.length - 1]?.id ?? 0
  const [begins = Infinity] = rangeAt(whole, newest) ?? []
  return begins <= read + 1 && newest >= (chat.last_message?.id ?? 0) ? unreadIn(list, read) : (chat.unread ?? 0)
}

/** The newest message that may count as read: nothing unread before it is missing, or lies above what is drawn. */
export function readableUpTo(read: number): number {
  const last = view?.records[view.records.length - 1]
  if (!view || !last) return 0
  const {
    chatId,
    held: {
      thread: { list },
    },
    records,
    whole,
    from,
  } = view
  const count = counts?.get(chatId)
  const [begins] = rangeAt(whole, last.id) ?? [last.id]
  const nothingMissing = begins <= read + 1 && !unreadIn(list.slice(0, placeOf(list, from)), read)
  // The older part may no longer be on the device: then it is enough that as many are drawn as are unread.
  if (
    nothingMissing ||
    (count &&
      unreadIn(records.slice(placeOf(records, begins), placeOf(records, count.newest + 1)), count.read) >= count.unread)
  )
    return last.id
  const run = rangeAt(whole, read)
  return run ? (records[placeOf(records, run[1] + 1) - 1]?.id ?? 0) : 0
}
