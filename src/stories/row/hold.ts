import { haptic } from '../../core/shell'

const HOLD_MS = 460
const STILL_PX = 10

/** A long press or a secondary click on the element runs `held`; lifting the finger after it is no tap. */
export function storyHold(element: HTMLElement, held: () => void): void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let fired = false
  let from = { x: 0, y: 0 }
  const rest = (): void => clearTimeout(timer)
  element.addEventListener('pointerdown', ({ clientX: x, clientY: y }) => {
    from = { x, y }
    fired = false
    rest()
    timer = setTimeout(() => {
      fired = true
      swallowTap()
      haptic()
      held()
    }, HOLD_MS)
  })
  element.addEventListener('pointermove', ({ clientX, clientY }) => {
    if (Math.hypot(clientX - from.x, clientY - from.y) > STILL_PX) rest()
  })
  for (const end of ['pointerup', 'pointerleave', 'pointercancel'] as const) element.addEventListener(end, rest)
  element.addEventListener('contextmenu', event => {
    event.preventDefault()
    rest()
    if (!fired) held()
  })
}

/** So late a slow phone may still call it a tap. */
const LATE_MS = 1000

/** The finger lifts over what the hold has opened, and browsers take that for a tap on it. Whatever is pressed next is meant. */
function swallowTap(): void {
  const lifted = new AbortController()
  const { signal } = lifted
  addEventListener(
    'click',
    event => {
      event.preventDefault()
      event.stopImmediatePropagation()
    },
    { capture: true, signal },
  )
  for (const next of ['pointerdown', 'keydown'] as const)
    addEventListener(next, () => lifted.abort(), { capture: true, signal })
  for (const end of ['pointerup', 'pointercancel'] as const)
    addEventListener(end, () => setTimeout(() => lifted.abort(), LATE_MS), { capture: true, signal })
}

/** Where a menu about the element opens. */
export function svAnchor(element: Element): { x: number; y: number } {
  const { left, width, bottom } = element.getBoundingClientRect()
  return { x: left + width / 2, y: bottom }
}
