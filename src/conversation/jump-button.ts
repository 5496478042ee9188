// The button that leads to the thread's end, with the count of what has arrived there.
import { isAtBottom } from './place'
import { $ } from '../core/dom'
import { faNum } from '../core/format'
import { S } from '../core/state'

export function syncJumpButton(): void {
  const button = $('#scrollDown')
  if (button) button.hidden = isAtBottom()
}

/** Further up every unread message counts, also those that came in while the link was down. */
export function countUnread(): void {
  const chat = S.chats.find(({ id }) => id === S.activeChat?.id)
  setScrollBadge(isAtBottom() ? 0 : (chat?.unread ?? 0))
}

export function setScrollBadge(count: number): void {
  S.scrollUnread = Math.max(0, count)
  const badge = $('#sdBadge')
  if (!badge) return
  badge.textContent = faNum(S.scrollUnread)
  badge.hidden = !S.scrollUnread
}
