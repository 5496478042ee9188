// What is known of a chat: its messages, and between which ids none is missing. Nothing here asks, stores or draws.
import type { Message } from '../types'
import { withoutNulls } from '../../core/pure/without-nulls'

/** Ids, both ends included. */
export type Range = readonly [from: number, to: number]

export interface Thread {
  /** Sealed as they came, in the order of their ids. */
  list: readonly Message[]
  /** Inside each of these ranges nothing is missing. From 0 means from the chat's beginning. */
  whole: readonly Range[]
}

/**
 * Everything that a device learns is one of two things: exactly these messages lie between these two ids
 * (without a list: those that are known already), or this has become of a message, null when it is gone.
 */
export type Fact = { from: number; to: number; list?: readonly Message[] } | ((message: Message) => Message | null)

export const NOTHING: Thread = { list: [], whole: [] }

/** Adds a fact to what is known; the same object comes back when it says nothing new. */
export function learn(thread: Thread, fact: Fact): Thread {
  if (typeof fact === 'function') {
    let same = true
    const list = thread.list.flatMap(message => {
      const now = fact(message)
      same &&= now === message
      return now ?? []
    })
    return same ? thread : { ...thread, list }
  }
  const { from, to, list } = fact
  const whole = join(thread.whole, [from, to])
  if (!list) return whole === thread.whole ? thread : { ...thread, whole }
  const start = placeOf(thread.list, from)
  const end = placeOf(thread.list, to + 1)
  const before = thread.list.slice(start, end)
  // What is as it was stays the same object, so it needn't be opened again.
  const now = list.map(
    message => before.find(old => old.id === message.id && JSON.stringify(old) === JSON.stringify(message)) ?? message,
  )
  if (whole === thread.whole && now.length === before.length && now.every((message, at) => message === before[at]))
    return thread
  return { whole, list: [...thread.list.slice(0, start), ...now, ...thread.list.slice(end)] }
}

/** Whoever has taken another name has it on their older messages, too. */
export function renamed(
  newest: readonly (Pick<Message, 'sender_id' | 'sender_name'> & Partial<Pick<Message, 'type'>>)[],
): (message: Message) => Message {
  // A channel's own lines name whoever did it, and its posts the channel.
  const said = newest.filter(({ type }) => type !== 'service')
  const names = new Map(said.map(({ sender_id, sender_name }) => [sender_id, sender_name]))
  return message => {
    const sender_name = names.get(message.sender_id)
    return !sender_name || sender_name === message.sender_name ? message : { ...message, sender_name }
  }
}

/** How many messages lie before this id. */
export function placeOf(list: readonly Message[], id: number): number {
  let from = 0
  let to = list.length
  while (from < to) {
    const middle = (from + to) >> 1
    if (list[middle]!.id < id) from = middle + 1
    else to = middle
  }
  return from
}

/** Ranges that touch or overlap become one. */
export function join(ranges: readonly Range[], [from, to]: Range): readonly Range[] {
  if (ranges.some(([first, last]) => first <= from && to <= last)) return ranges
  const touches = ([first, last]: Range): boolean => first <= to + 1 && from <= last + 1
  const joined = [[from, to] as const, ...ranges.filter(touches)]
  return [
    ...ranges.filter(range => !touches(range)),
    [Math.min(...joined.map(([first]) => first)), Math.max(...joined.map(([, last]) => last))] as const,
  ].sort(([one], [other]) => one - other)
}

export function rangeAt(ranges: readonly Range[], id: number): Range | undefined {
  return ranges.find(([from, to]) => from <= id && id <= to)
}

/** The newest of a thread, as a device keeps them. */
export function newestOf({ list, whole }: Thread, most: number): Thread {
  if (list.length <= most) return { list, whole }
  const kept = list.slice(-most)
  const first = kept[0]!.id
  return { list: kept, whole: whole.filter(([, to]) => to >= first).map(([from, to]) => [Math.max(from, first), to]) }
}

/** What can be used of a stored list, each message once, by their ids. Mostly it is so already. */
function inOrder(list: readonly Message[]): readonly Message[] {
  if (list.every((message, at) => Number.isSafeInteger(message?.id) && message.id > (at ? list[at - 1]!.id : 0)))
    return list
  const usable = list.filter(message => Number.isSafeInteger(Object(message).id) && message.id > 0)
  return [...new Map(usable.map(message => [message.id, message])).values()].sort((a, b) => a.id - b.id)
}

/** A stored record as a thread that can be used: missing, old, damaged or somebody else's. */
export function soundThread(record: unknown, uid: number): Thread {
  // Older builds have stored null as the server said it.
  const { uid: owner, list, whole } = Object(withoutNulls(record)) as { uid?: unknown; list?: unknown; whole?: unknown }
  if (owner !== uid || !Array.isArray(list)) return NOTHING
  const sorted = inOrder(list as Message[])
  if (!Array.isArray(whole))
    return { list: sorted, whole: sorted.length ? [[sorted[0]!.id, sorted[sorted.length - 1]!.id]] : [] }
  const ranges = (whole as Range[]).filter(
    range => Array.isArray(range) && range.every(Number.isSafeInteger) && range[0] <= range[1],
  )
  return { list: sorted, whole: ranges.reduce<readonly Range[]>(join, []) }
}

const NO_QUOTE = {
  reply_to: null,
  reply_sender: '',
  reply_text: '',
  reply_type: '',
  reply_enc: 0,
  reply_key: '',
} as const satisfies Partial<Message>

/** An answer to a message that is gone no longer says what that one said. */
export const without =
  (ids: readonly number[]) =>
  (message: Message): Message | null =>
    ids.includes(message.id) ? null : ids.includes(message.reply_to ?? 0) ? { ...message, ...NO_QUOTE } : message
