import { haptic } from '../../core/shell'

const HOLD_MS = 460, STILL_PX = 10

/** A long press or a secondary click on the element runs `held`; the tap that ends the press does nothing else. */
export function storyHold(element: HTMLElement, held: () => void): void {
  let timer: ReturnType<typeof setTimeout> | undefined, fired = false, from = { x: 0, y: 0 }
  const rest = (): void => clearTimeout(timer)
  element.addEventListener('pointerdown', ({ clientX: x, clientY: y }) => {
    from = { x, y }
    fired = false
    rest()
    timer = setTimeout(() => {
      fired = true
      haptic()
      held()
    }, HOLD_MS)
  })
  element.addEventListener('pointermove', ({ clientX, clientY }) => { if (Math.hypot(clientX - from.x, clientY - from.y) > STILL_PX) rest() })
  for (const end of ['pointerup', 'pointerleave', 'pointercancel'] as const) element.addEventListener(end, rest)
  element.addEventListener('click', event => {
    if (!fired) return
    fired = false
    event.preventDefault()
    event.stopImmediatePropagation()
  }, true)
  element.addEventListener('contextmenu', event => {
    event.preventDefault()
    rest()
    if (!fired) held()
  })
}

/** Where a menu about the element opens. */
export function svAnchor(element: Element): { x: number; y: number } {
  const { left, width, bottom } = element.getBoundingClientRect()
  return { x: left + width / 2, y: bottom }
}
