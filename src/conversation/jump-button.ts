// The button that leads to the thread's end, with the count of what waits there.
import { countUnread } from './history/shown'
import { isAtBottom } from './place'
import { $ } from '../core/dom'
import { faNum } from '../core/format'

export function syncJumpButton(): void {
  const button = $('#scrollDown')
  if (!button) return
  button.hidden = isAtBottom()
  if (button.hidden) return
  const count = countUnread()
  const badge = $('#sdBadge', button)!
  badge.textContent = faNum(count)
  badge.hidden = !count
}
