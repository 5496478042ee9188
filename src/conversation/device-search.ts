// Searches a sealed chat on this device: the server can't read it, and what is looked for never leaves the phone.
import type { Message } from './types'
import { isAlive } from './history/alive'
import { ask, heldOf, PAGE } from './history/device'
import { rangeAt } from './history/known'
import { openAll } from './history/view'
import type { Chat } from '../chats/types'
import { searchableText } from '../core/searchable'
import { normSearch } from '../core/text'

/** How far one search in one chat has come. */
export interface DeviceSearchState {
  /** The next page of the history ends before this message. */
  before: number
  /** Messages that were looked at, whatever they say. */
  seen: Set<number>
  /** The history has no older page. */
  done: boolean
  /** What the device has was looked at. */
  started?: boolean
  /** Ended before the history was: by its user, or for want of a network. The next call goes on from here. */
  halted?: boolean
}

export function newDeviceSearch(): DeviceSearchState {
  return { before: Number.MAX_SAFE_INTEGER, seen: new Set(), done: false }
}

/** Goes on with the search, at least so many pages further back and then until it finds something; answers what it newly found. Each page is told. */
export async function deviceSearchPages(
  chat: Chat,
  query: string,
  state: DeviceSearchState,
  pages = 6,
  told = (): void => {},
): Promise<Message[]> {
  state.halted = false
  const wanted = normSearch(query)
  const found: Message[] = []
  const look = (messages: readonly Message[]): void => {
    for (const message of messages) {
      if (!isAlive(message) || state.seen.has(message.id)) continue
      state.seen.add(message.id)
      if (wanted && normSearch(searchableText(message)).includes(wanted)) found.push(message)
    }
  }
  if (!state.started) {
    state.started = true
    const {
      thread: { list, whole },
    } = await heldOf(chat.id)
    look(await openAll(chat.id, list))
    // The server is asked only for what lies before the newest unbroken stretch.
    const newest = list[list.length - 1]
    const [from] = newest ? (rangeAt(whole, newest.id) ?? []) : []
    if (from !== undefined) state.before = Math.max(from, 1)
    state.done = from === 0
  }
  for (let page = 0; pages && (page < pages || !found.length) && !state.done && !state.halted; page++) {
    told()
    const messages = await ask(chat.id, { before: state.before }).catch(() => null)
    if (!messages) {
      state.halted = true
      break
    }
    state.done = messages.length < PAGE
    if (!messages.length) break
    look(await openAll(chat.id, messages))
    state.before = messages[0]!.id
  }
  return found
}
