// One finger on a row: held still it asks for the menu, moved towards the middle it replies, tapped twice it likes.
import type { Message } from '../types'
import { canWrite } from '../message-rules'
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { element, html } from '../../core/markup'
import { haptic } from '../../core/shell'
import { S } from '../../core/state'
import { isHasty } from '../../core/ui/double-taps'
import { I } from '../../core/ui/icons'
import { ACTIVE_PARTS, messageOf, openMenu, openReactors, quickReact } from './press'

const LONG_PRESS_MS = 450
const STILL_PX = 10
const SWIPE_FROM_PX = 12
const REPLY_PX = 56
const REPLY_MAX = 64
const SPRING_MS = 260
const SYSTEM_MENU_MS = 800

interface Finger {
  row: HTMLElement
  message: Message
  x: number
  y: number
  timer: ReturnType<typeof setTimeout>
  pressed?: boolean
  /** This touch can't become a swipe any more. */
  noSwipe?: boolean
  icon?: HTMLElement
  drag: number
}

let finger: Finger | undefined
let pressedAt = -Infinity
let lastTap = { id: 0, at: -Infinity }

/** Android sends a right click after a long press; the menu that is open by then must stay as it is. */
export function justPressed(): boolean {
  return !!finger?.pressed || performance.now() - pressedAt < SYSTEM_MENU_MS
}

export function wireTouch(thread: HTMLElement): void {
  thread.addEventListener('touchstart', down, { passive: true })
  thread.addEventListener('touchmove', move, { passive: true })
  thread.addEventListener('touchend', up)
  thread.addEventListener('touchcancel', endTouch)
}

function down({ touches, target }: TouchEvent): void {
  endTouch()
  const part = target as Element
  const row = part.closest<HTMLElement>('.msg')
  const message = messageOf(row)
  if (!row || !message || touches.length > 1) return
  const { clientX: x, clientY: y } = touches[0]!
  const chip = part.closest<HTMLElement>('[data-rx]')
  finger = {
    row,
    message,
    x,
    y,
    drag: 0,
    // On a voice note's bars the finger looks for a place in it.
    noSwipe: message.id <= 0 || !canWrite() || !!S.selectMode || !!part.closest('.wave'),
    timer: setTimeout(() => {
      if (finger?.row !== row) return
      finger.pressed = openReactors(message, chip) || openMenu(message, { x, y, touch: true })
      if (finger.pressed) pressedAt = performance.now()
    }, LONG_PRESS_MS),
  }
}

/** +1 when the row's way to the middle leads right. Own messages stand where the lines end. */
const inward = (row: HTMLElement): number =>
  row.matches('.me') === (getComputedStyle(row).direction === 'rtl') ? 1 : -1

function move({ touches }: TouchEvent): void {
  if (!finger) return
  const { clientX, clientY } = touches[0]!
  const across = clientX - finger.x
  const along = Math.abs(clientY - finger.y)
  if (Math.abs(across) > STILL_PX || along > STILL_PX) clearTimeout(finger.timer)
  if (finger.noSwipe || finger.pressed) return
  const way = inward(finger.row)
  const distance = across * way
  if (!finger.icon) {
    if (along > STILL_PX && along >= Math.abs(across)) finger.noSwipe = true
    if (finger.noSwipe || distance < SWIPE_FROM_PX || distance < 1.5 * along) return
    finger.icon = element(html`
      <span class="swipe-reply" aria-hidden="true">${I.reply}</span>
    `)
    $('.swipe-reply', finger.row)?.remove()
    finger.row.append(finger.icon)
    finger.row.classList.remove('springing')
    finger.row.classList.add('swiping')
  }
  const armed = finger.drag >= REPLY_PX
  finger.drag = Math.min(REPLY_MAX, Math.max(0, distance))
  const part = Math.min(1, finger.drag / REPLY_PX)
  finger.row.style.setProperty('--drag', `${finger.drag * way}px`)
  finger.icon.style.opacity = String(part)
  finger.icon.style.scale = String(0.6 + 0.4 * part)
  finger.icon.classList.toggle('armed', part === 1)
  if (part === 1 && !armed) haptic()
}

function up(event: TouchEvent): void {
  if (!finger) return
  const { message, pressed, icon, drag, x, y } = finger
  endTouch()
  if (pressed) {
    // Lifting the finger must not choose from the menu that has opened under it.
    event.preventDefault()
    pressedAt = performance.now()
  }
  if (icon && drag >= REPLY_PX) app.setReply(message)
  const { clientX, clientY } = event.changedTouches[0]!
  const moved = Math.hypot(clientX - x, clientY - y) > STILL_PX
  if (pressed || icon || moved || S.selectMode || message.id <= 0 || (event.target as Element).closest(ACTIVE_PARTS)) {
    lastTap = { id: 0, at: -Infinity }
    return
  }
  if (lastTap.id === message.id && isHasty(lastTap.at)) {
    quickReact(message.id)
    lastTap = { id: 0, at: -Infinity }
  } else lastTap = { id: message.id, at: performance.now() }
}

/** Ends the touch; a row that was pulled aside springs back. */
function endTouch(): void {
  if (!finger) return
  const { row, icon, timer } = finger
  finger = undefined
  clearTimeout(timer)
  if (!icon) return
  row.classList.add('springing')
  row.style.setProperty('--drag', '0px')
  icon.style.opacity = '0'
  setTimeout(() => {
    icon.remove()
    // Another swipe may have begun on it.
    if (finger?.row !== row || !finger.icon) row.classList.remove('swiping', 'springing')
  }, SPRING_MS)
}
