// What several gestures do to a message: its menu, the like, who reacted.
import type { Message } from '../types'
import { app } from '../../core/app'
import { reducedMotion } from '../../core/dom'
import { haptic } from '../../core/shell'
import { S } from '../../core/state'
import { Sound } from '../../core/sound/sound'
import type { MenuAnchor } from '../../core/ui/menu'
import { isHasty } from '../../core/ui/double-taps'
import { ownReaction, setReaction } from '../../core/ui/reactions'

/** What answers taps itself: on these a double tap is no like. */
export const ACTIVE_PARTS = 'a, button, .media, .voice, .vnote, .spoiler, code, pre, .reactions, .file, .xfer, .poll'

export function messageOf(row: HTMLElement | null | undefined): Message | undefined {
  const id = Number(row?.dataset.id)
  return row ? S.messages.find(message => message.id === id) : undefined
}

/** False when there is no menu for it, so that the browser's own may come. */
export function openMenu(message: Message, anchor: MenuAnchor): boolean {
  if (message.pending && message.cid) void app.pendingMenu(message, anchor)
  else if (app.msgMenu) void app.msgMenu(message.id, anchor)
  else return false
  return true
}

/** On a reaction: who left it. */
export function openReactors(message: Message, chip: HTMLElement | null | undefined): boolean {
  if (!chip || message.id <= 0) return false
  haptic()
  void app.reactorsSheet(message.id, chip.dataset.rx!)
  return true
}

const LIKE = '👍'
let lastLike = { id: 0, at: -Infinity }

/** Likes a message, or takes the like back; the same with any other emoji. A double tap on a phone also comes as a double click: together they are one. */
export function quickReact(id: number, emoji = LIKE): void {
  if (id <= 0 || (lastLike.id === id && isHasty(lastLike.at))) return
  lastLike = { id, at: performance.now() }
  const liked = ownReaction(id) === emoji
  setReaction(id, liked ? null : emoji)
  if (liked) return
  Sound.play('reaction')
  if (!reducedMotion())
    document
      .querySelector(`#msg-${id} > .bubble`)
      ?.animate([{}, { transform: 'scale(1.04)' }, {}], { duration: 220, easing: 'ease-out' })
}
