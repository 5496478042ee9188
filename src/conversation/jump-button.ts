// The button that leads to the thread's end, with the count of what has arrived there.
import { isAtBottom } from './place'
import { $ } from '../core/dom'
import { faNum } from '../core/format'
import { S } from '../core/state'

export function syncJumpButton(): void {
  const button = $('#scrollDown')
  if (button) button.hidden = isAtBottom()
}

export function setScrollBadge(count: number): void {
  S.scrollUnread = Math.max(0, count)
  const badge = $('#sdBadge')
  if (!badge) return
  badge.textContent = faNum(S.scrollUnread)
  badge.hidden = !S.scrollUnread
}
