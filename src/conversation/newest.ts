// Keeps the thread's end up to date.
import { catchUp } from './history/catch-up'
import { lookAround } from './look-around'
import { loadPins } from './pins'
import { isAtBottom } from './place'
import { markRead } from './read-receipts'
import { S } from '../core/state'

/** After time without the link, or behind other windows. */
export async function reloadActiveChat(): Promise<void> {
  if (!S.activeChat) return
  void loadPins(S.activeChat)
  void lookAround()
  if ((await catchUp({ anew: true })) && isAtBottom()) markRead()
}
