// A small picture that a finger moves about. It stays where it is let go.
import { $$ } from '../../core/dom'

const TAP_PX = 5
const EDGE_PX = 4

/** The sides are physical: a place on the screen is the same in every language. */
const PLACE = ['left', 'top', 'right', 'bottom'] as const

/** Already the whole screen, as our own picture while a video call dials. */
const fillsScreen = ({ width, height }: DOMRect): boolean => width >= innerWidth * 0.8 && height >= innerHeight * 0.6

const within = (at: number, size: number, room: number): string =>
  `${Math.max(EDGE_PX, Math.min(at, room - size - EDGE_PX))}px`

/** Turned or made smaller, the window may have left it outside: then it goes back to where it began. */
export function backInside(element: HTMLElement): void {
  if (!element.style.left) return
  const { left, top, width, height } = element.getBoundingClientRect()
  if (left + width / 2 < innerWidth && top + height / 2 < innerHeight) return
  for (const side of PLACE) element.style.removeProperty(side)
}
addEventListener('resize', () => $$('#localMedia, #remoteMedia').forEach(backInside))

export function makeDraggable(element: HTMLElement, onTap?: () => void, onMoved?: () => void): void {
  let from: { x: number; y: number; box: DOMRect } | undefined
  let moved = false
  element.style.touchAction = 'none'
  element.onpointerdown = ({ clientX: x, clientY: y, pointerId }) => {
    const box = element.getBoundingClientRect()
    moved = false
    if (fillsScreen(box)) return
    from = { x, y, box }
    try {
      element.setPointerCapture(pointerId)
    } catch {
      /* the finger is up again */
    }
  }
  element.onpointermove = ({ clientX, clientY }) => {
    if (!from) return
    const { x, y, box } = from
    const dx = clientX - x
    const dy = clientY - y
    moved ||= Math.max(Math.abs(dx), Math.abs(dy)) > TAP_PX
    if (moved)
      Object.assign(element.style, {
        left: within(box.left + dx, box.width, innerWidth),
        top: within(box.top + dy, box.height, innerHeight),
        right: 'auto',
        bottom: 'auto',
      })
  }
  element.onpointerup = () => {
    if (from && moved) onMoved?.()
    from = undefined
  }
  element.onpointercancel = () => {
    from = undefined
  }
  // Not on release: the click that follows it would fall on what the tap has just opened.
  element.onclick = () => {
    if (!moved && !fillsScreen(element.getBoundingClientRect())) onTap?.()
  }
}

export function undrag(element: HTMLElement | null): void {
  if (!element) return
  Object.assign(element, {
    onpointerdown: null,
    onpointermove: null,
    onpointerup: null,
    onpointercancel: null,
    onclick: null,
  })
  for (const property of [...PLACE, 'touch-action']) element.style.removeProperty(property)
}
