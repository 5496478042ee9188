// How a row that was just added comes in.
import type { Message } from '../types'
import { $, reducedMotion } from '../../core/dom'
import { S } from '../../core/state'
import { playClass } from './transient'

const FLIGHT: KeyframeAnimationOptions = { duration: 320, easing: 'cubic-bezier(.2, .85, .25, 1.12)' }
const INSET_PX = 14

/** Call it when the row is in the page and the thread has been scrolled to it. */
export function playEntrance(row: HTMLElement, message: Message): void {
  if (reducedMotion()) return
  const field = $('#msgInput')
  const bubble = $('.bubble', row)
  const typed = message.pending && message.type === 'text' && message.sender_id === S.me?.id
  if (typed && bubble && field?.offsetWidth) return flyFrom(field, bubble)
  playClass(row, 'ui-fx-rise')
}

/** The words leave the field where they were written and become the bubble. */
function flyFrom(field: HTMLElement, bubble: HTMLElement): void {
  const from = field.getBoundingClientRect()
  const to = bubble.getBoundingClientRect()
  const rtl = getComputedStyle(bubble).direction === 'rtl'
  const x = rtl ? from.right - INSET_PX - to.right : from.left + INSET_PX - to.left
  const y = (from.top + from.bottom - to.top - to.bottom) / 2
  const narrow = Math.min(1, Math.max(0.6, (from.width - 2 * INSET_PX) / to.width))
  bubble.style.transformOrigin = rtl ? 'right center' : 'left center'
  bubble.animate(
    [
      { transform: `translate(${x}px, ${y}px) scale(${narrow}, .9)`, opacity: 0.35, borderRadius: '20px' },
      { opacity: 1, offset: 0.35 },
      { transform: 'none', opacity: 1 },
    ],
    FLIGHT,
  ).onfinish = () => {
    bubble.style.transformOrigin = ''
  }
}
