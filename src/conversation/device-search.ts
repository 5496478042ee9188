// Searches a sealed chat on this device: the server can't read it, and what is looked for never leaves the phone.
import type { Message } from './types'
import { isAlive } from './history/alive'
import { ask, heldOf } from './history/device'
import { rangeAt } from './history/known'
import { openAll } from './history/view'
import type { Chat } from '../chats/types'
import { searchableText } from '../core/searchable'
import { S } from '../core/state'
import { normSearch } from '../core/text'

/** How far one search in one chat has come. */
export interface DeviceSearchState {
  /** Messages that were looked at, whatever they say. */
  seen: Set<number>
  /** The history has no older page. */
  done: boolean
  /** Ended before the history was: by its user, for want of a network, or because it has loaded much in vain. The next call goes on from here. */
  halted?: boolean
}

export function newDeviceSearch(): DeviceSearchState {
  return { seen: new Set(), done: false }
}

/** Nobody pays for a whole history because of a misspelt word: whoever looks for it says whether to go on. */
const MOST_PAGES = 20

/** Looks through what the device has, and has the server add to it: at least so many pages, and then until it finds something or has loaded many. Answers what it newly found. Each page is told. */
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
  for (let page = 0; ; page++) {
    if (page === MOST_PAGES) state.halted = true
    const {
      live,
      thread: { list, whole },
    } = await heldOf(chat.id)
    for (const message of await openAll(chat.id, list)) {
      if (!isAlive(message) || state.seen.has(message.id)) continue
      state.seen.add(message.id)
      if (wanted && normSearch(searchableText(message)).includes(wanted)) found.push(message)
    }
    // While the chat is still catching up it is the end that is missing, else what lies before the newest unbroken stretch.
    const behind = live === undefined && S.socket?.connected
    const from = behind ? undefined : rangeAt(whole, list[list.length - 1]?.id ?? 0)?.[0]
    state.done = from === 0
    if (state.done || state.halted || !pages || (page >= pages && found.length)) return found
    told()
    await ask(chat.id, from ? { before: from } : undefined).catch(() => {
      state.halted = true
    })
  }
}
