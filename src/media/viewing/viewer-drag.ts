// One finger on a viewer's stage: down and away closes it, sideways turns the page. A gesture does one of the two, never both.
import { $ } from '../../core/dom'
import type { ZoomPicture } from './zoom'

const DECIDE_PX = 10
const CLOSE_PX = 60
const PAGE_PX = 50
/** A video's own controls. */
const CONTROLS_PX = 64
const FADE_PX = 260
const AWAY_MS = 190
const BACK_MS = 240

/** The overlay's ground and controls fade by its `--dim` and `--chrome`. */
export function attachViewerDrag(
  overlay: HTMLElement,
  stage: HTMLElement,
  onDismiss: () => void,
  onSwipe?: (distance: number) => void,
): void {
  const fingers = new Set<number>()
  let drag: { x: number; y: number; axis?: 'x' | 'y' } | null = null

  const move = (y: number, part: number, transition: string): void => {
    stage.style.transition = transition
    stage.style.transform = y || part ? `translateY(${y}px) scale(${1 - 0.12 * part})` : ''
    overlay.style.setProperty('--dim', String(0.94 - 0.75 * part))
    overlay.style.setProperty('--chrome', String(Math.max(0, 1 - 1.6 * part)))
  }
  const springBack = (): void => {
    if (drag?.axis === 'y') {
      move(0, 0, 'transform .22s cubic-bezier(.2, .8, .3, 1)')
      setTimeout(() => {
        if (!drag) stage.style.transition = ''
      }, BACK_MS)
    }
    drag = null
  }

  stage.addEventListener('pointerdown', ({ pointerId, isPrimary, clientX: x, clientY: y, target, button }) => {
    // The first finger of a gesture: what was counted before has lifted unseen.
    if (isPrimary) fingers.clear()
    fingers.add(pointerId)
    if (fingers.size > 1) return springBack()
    const player = (target as Element).closest<HTMLVideoElement>('video[controls]')
    if (
      button > 0 ||
      $<ZoomPicture>('img', stage)?.isZoomed?.() ||
      (player && y > player.getBoundingClientRect().bottom - CONTROLS_PX)
    )
      return
    drag = { x, y }
  })

  stage.addEventListener('pointermove', event => {
    if (!drag) return
    const x = event.clientX - drag.x
    const y = event.clientY - drag.y
    if (!drag.axis && Math.max(Math.abs(x), Math.abs(y)) > DECIDE_PX) {
      drag.axis = Math.abs(y) > 1.2 * Math.abs(x) ? 'y' : 'x'
      // A mouse may let go outside; a finger stays with what it touched.
      if (event.pointerType === 'mouse') (event.target as Element).setPointerCapture(event.pointerId)
    }
    if (drag.axis === 'y') move(y, Math.min(1, Math.abs(y) / FADE_PX), 'none')
  })

  stage.addEventListener('pointerup', ({ pointerId, clientX, clientY }) => {
    fingers.delete(pointerId)
    if (!drag) return
    const x = clientX - drag.x
    const y = clientY - drag.y
    if (drag.axis === 'y' && y > CLOSE_PX) {
      drag = null
      move(Math.max(y, 400) + FADE_PX, 1, 'transform .2s')
      setTimeout(onDismiss, AWAY_MS)
      return
    }
    const swiped = drag.axis === 'x' && Math.abs(x) > PAGE_PX
    springBack()
    if (swiped) onSwipe?.(x)
  })
  stage.addEventListener('pointercancel', ({ pointerId }) => {
    fingers.delete(pointerId)
    springBack()
  })
}
