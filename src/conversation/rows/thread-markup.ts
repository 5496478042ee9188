import type { Message } from '../types'
import { dayKey } from '../../core/format'
import { html, type Markup } from '../../core/markup'
import { daySepHtml, UNREAD_SEP, unreadIndex } from './days'
import { hasInitials, messageRow, sideOf } from './row'
import { albumRun, albumSizes, neighboursOf } from './runs'

/**
 * A stretch of the thread: rows, albums, day lines and the unread line.
 * The whole list is given, because a row at the stretch's edge may continue the run beyond it.
 */
export function threadMarkup(messages: readonly Message[], from = 0, to: number = messages.length): Markup {
  const parts: Markup[] = []
  const unread = unreadIndex(messages)
  let day = ''
  for (let at = from, count; at < to; at += count) {
    const message = messages[at]!
    const ownDay = dayKey(message.created_at)
    if (ownDay !== day) parts.push(daySepHtml(message.created_at))
    day = ownDay
    count = albumRun(messages, at, to)
    if (unread >= at && unread < at + count) parts.push(UNREAD_SEP)
    if (count === 1) parts.push(messageRow(message, neighboursOf(messages, at)))
    else {
      const first = at
      parts.push(html`
        <div class="album ${sideOf(message)}${hasInitials(message) && ' has-ava'}">
          ${albumSizes(count).map((tile, nth) =>
            messageRow(messages[first + nth]!, neighboursOf(messages, first + nth), tile),
          )}
        </div>
      `)
    }
  }
  return html`
    ${parts}
  `
}
