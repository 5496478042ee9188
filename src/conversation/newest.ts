// The thread's end: the way there, and keeping it up to date.
import { catchUp } from './history/catch-up'
import { setScrollBadge } from './jump-button'
import { loadPins } from './pins'
import { isAtBottom, scrollToBottom } from './place'
import { markRead } from './read-receipts'
import { S } from '../core/state'

/** The reader's own jump to the end reads everything. */
export function jumpToLatest(): void {
  scrollToBottom(true)
  markRead({ all: true })
  setScrollBadge(0)
}

/** After time without the link, or behind other windows. */
export async function reloadActiveChat(): Promise<void> {
  if (!S.activeChat) return
  void loadPins(S.activeChat)
  if (await catchUp({ anew: true }) && isAtBottom()) markRead()
}
