// A closer look at a picture: two fingers or a double tap, then one finger moves it.

/** While it is looked at closer, a finger moves the picture and not its viewer. */
export interface ZoomPicture extends HTMLElement {
  isZoomed?(): boolean
}

interface Point {
  x: number
  y: number
}

const CLOSER = 2.5
const AS_IT_IS = 1.01
const TWICE_WITHIN_MS = 300
const TAP_PX = 10

export function attachZoom(picture: ZoomPicture): void {
  const fingers = new Map<number, Point>()
  let scale = 1
  let at: Point = { x: 0, y: 0 }
  let pinch: { distance: number; scale: number } | null = null
  let pan: Point | null = null
  /** The last touch that may become the first half of a double tap. */
  let tap: (Point & { time: number }) | null = null
  let wasDoubleTap = false

  /** A long screenshot is as narrow as a thread until it fills the screen's width. */
  const closer = (): number =>
    Math.max(
      CLOSER,
      Math.min(innerWidth, (picture as Partial<HTMLImageElement>).naturalWidth ?? 0) / picture.offsetWidth,
    )
  const zoomed = (): boolean => scale > AS_IT_IS
  picture.isZoomed = zoomed

  /** Its edges never come further in than they were, so it can't get lost outside the screen. */
  const within = (value: number, size: number): number => {
    const most = ((scale - 1) * size) / 2
    return Math.max(-most, Math.min(most, value))
  }
  const place = (x: number, y: number, glide = false): void => {
    at = { x: within(x, picture.offsetWidth), y: within(y, picture.offsetHeight) }
    picture.style.transition = glide ? 'transform .25s' : 'none'
    picture.style.transform = `translate(${at.x}px, ${at.y}px) scale(${scale})`
  }
  const toggle = (): void => {
    scale = zoomed() ? 1 : closer()
    place(at.x, at.y, true)
  }
  const distance = (): number => {
    const [one, other] = [...fingers.values()] as [Point, Point]
    return Math.hypot(one.x - other.x, one.y - other.y)
  }

  picture.addEventListener('pointerdown', event => {
    const { pointerId, pointerType, isPrimary, clientX: x, clientY: y, timeStamp: time, button } = event
    if (button > 0) return
    // The first finger of a gesture: what was counted before has lifted unseen.
    if (isPrimary) fingers.clear()
    // A mouse may let go outside; a finger stays with what it touched.
    if (pointerType === 'mouse') picture.setPointerCapture(pointerId)
    fingers.set(pointerId, { x, y })
    wasDoubleTap = fingers.size === 1 && !!tap && time - tap.time < TWICE_WITHIN_MS
    if (fingers.size > 1) pinch = { distance: distance() || 1, scale }
    else if (wasDoubleTap) toggle()
    tap = fingers.size > 1 || wasDoubleTap ? null : { x, y, time }
    pan = zoomed() ? { x: x - at.x, y: y - at.y } : null
  })

  picture.addEventListener('pointermove', ({ pointerId, clientX: x, clientY: y }) => {
    if (!fingers.has(pointerId)) return
    fingers.set(pointerId, { x, y })
    if (tap && Math.hypot(x - tap.x, y - tap.y) > TAP_PX) tap = null
    if (fingers.size > 1 && pinch) {
      scale = Math.max(1, Math.min(2 * closer(), (pinch.scale * distance()) / pinch.distance))
      place(at.x, at.y)
    } else if (pan && zoomed()) place(x - pan.x, y - pan.y)
  })

  const lift = ({ pointerId }: PointerEvent): void => {
    if (!fingers.delete(pointerId)) return
    pan = pinch = null
    if (fingers.size || zoomed()) return
    scale = 1
    place(0, 0, true)
  }
  picture.addEventListener('pointerup', lift)
  picture.addEventListener('pointercancel', lift)
  // The same two taps come as a double click too; a slow one comes only so.
  picture.addEventListener('dblclick', () => {
    if (!wasDoubleTap) toggle()
  })
}
