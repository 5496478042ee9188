// What fingers do on the frame: one moves an element, two turn and scale it, and on the ground a swipe changes the filter or the colour.
import type { Maker } from './maker'
import { $ } from '../../core/dom'
import { haptic } from '../../core/shell'
import type { StoryElement } from '../types'

type Point = readonly [x: number, y: number]
interface Place {
  x: number
  y: number
  s: number
  r: number
}

const MOVED = 0.006
const SWIPE_PX = 45
const within = (value: number, least: number, most: number): number => Math.min(most, Math.max(least, value))

/** How far a finger has carried an element, in fractions of the frame. Near a middle it holds on to it. */
export function moved(from: Place, dx: number, dy: number): { x: number; y: number } {
  const x = within(from.x + dx, 0.02, 0.98)
  const y = within(from.y + dy, 0.02, 0.98)
  return { x: Math.abs(x - 0.5) < 0.018 ? 0.5 : x, y: Math.abs(y - 0.5) < 0.012 ? 0.5 : y }
}

/** What two fingers that went from one pair of points to another have made of an element. Near an upright turn it holds on to that. */
export function pinched(
  from: Place,
  before: readonly [Point, Point],
  now: readonly [Point, Point],
): { s: number; r: number; upright: boolean } {
  const [[length, angle], [length0, angle0]] = [now, before].map(
    ([[x1, y1], [x2, y2]]) => [Math.hypot(x2 - x1, y2 - y1), Math.atan2(y2 - y1, x2 - x1)] as const,
  ) as [Point, Point]
  const turned = from.r + ((angle - angle0) * 180) / Math.PI
  const r = Math.round(((((turned + 540) % 360) + 360) % 360) - 180)
  const upright = [0, 90, -90, 180, -180].find(way => Math.abs(r - way) <= 5)
  return {
    s: within((from.s * length) / (length0 || 1), 0.3, 5),
    r: upright === undefined ? r : upright === -180 ? 180 : upright,
    upright: upright !== undefined,
  }
}

/** The way of a swipe: 1 to the left, -1 to the right, 0 for none. */
export function swipeStep(dx: number, dy: number): -1 | 0 | 1 {
  if (Math.abs(dx) < SWIPE_PX || Math.abs(dx) < 1.5 * Math.abs(dy)) return 0
  return dx < 0 ? 1 : -1
}

interface Hold {
  element: StoryElement
  node: HTMLElement
  points: Map<number, Point>
  /** Where the element and the fingers were when a finger last joined or left. */
  from: Place
  before: Map<number, Point>
  moved: boolean
  over: boolean
  /** Which ways it holds on to something. */
  caught: { x: boolean; y: boolean; r: boolean }
  frame: DOMRect
}

export interface Answers {
  swiped: (step: -1 | 1) => void
  /** Without an element it was the ground. */
  tapped: (element?: StoryElement) => void
}

export function wireGestures(maker: Maker, { swiped, tapped }: Answers): void {
  const { root, frame, els } = maker
  const bin = $('.sx-bin', frame)!
  const down = $('.sx-guide.down', frame)!
  const across = $('.sx-guide.across', frame)!
  let hold: Hold | undefined, swipe: { id: number; at: Point } | undefined
  /** What the click that follows means. Opened at once, a screen would take that click for its own. */
  let tap: (() => void) | undefined

  const rebase = (): void => {
    const {
      element: { x, y, s = 1, r = 0 },
      points,
    } = hold!
    hold!.from = { x, y, s, r }
    hold!.before = new Map(points)
  }

  // A mouse would take selected words along in its own way.
  frame.addEventListener('dragstart', event => event.preventDefault())
  frame.addEventListener('pointerdown', event => {
    if (root.classList.contains('drawing')) return
    const { pointerId: id, clientX, clientY } = event
    const at: Point = [clientX, clientY]
    tap = undefined
    frame.setPointerCapture(id)
    // The second finger may come down beside a small element.
    if (hold) {
      hold.points.set(id, at)
      return rebase()
    }
    const node = (event.target as Element).closest<HTMLElement>('.se-live')
    const element = els[Number(node?.dataset.el ?? -1)]
    if (!node || !element) {
      swipe = swipe ? undefined : { id, at }
      return
    }
    swipe = undefined
    hold = {
      element,
      node,
      points: new Map([[id, at]]),
      from: { x: 0, y: 0, s: 1, r: 0 },
      before: new Map(),
      moved: false,
      over: false,
      caught: { x: false, y: false, r: false },
      frame: frame.getBoundingClientRect(),
    }
    rebase()
  })

  frame.addEventListener('pointermove', ({ pointerId: id, clientX, clientY }) => {
    if (!hold?.points.has(id)) return
    hold.points.set(id, [clientX, clientY])
    const { element, node, points, before, from, frame: box, caught } = hold
    const [first, second] = [...points.keys()] as [number, number?]
    if (second === undefined) {
      const [x, y] = points.get(first)!
      const [x0, y0] = before.get(first)!
      const dx = (x - x0) / box.width
      const dy = (y - y0) / box.height
      hold.moved ||= Math.abs(dx) + Math.abs(dy) > MOVED
      if (!hold.moved) return
      Object.assign(element, moved(from, dx, dy))
      hold.caught = { x: element.x === 0.5, y: element.y === 0.5, r: caught.r }
    } else {
      hold.moved = true
      const { s, r, upright } = pinched(
        from,
        [before.get(first)!, before.get(second)!],
        [points.get(first)!, points.get(second)!],
      )
      Object.assign(element, { s, r })
      hold.caught = { ...caught, r: upright }
    }
    const over = points.size === 1 && clientY > box.bottom - 96 && Math.abs(clientX - box.left - box.width / 2) < 60
    if ((over && !hold.over) || (['x', 'y', 'r'] as const).some(way => hold!.caught[way] && !caught[way])) haptic()
    hold.over = over
    root.classList.add('dragging')
    bin.classList.toggle('over', over)
    down.classList.toggle('on', hold.caught.x && points.size === 1)
    across.classList.toggle('on', hold.caught.y && points.size === 1)
    node.classList.toggle('over-bin', over)
    node.style.left = `${element.x * 100}%`
    node.style.top = `${element.y * 100}%`
    node.style.setProperty('--s', String(element.s))
    node.style.setProperty('--r', `${element.r}deg`)
  })

  const lift = ({ pointerId: id, clientX, clientY, type }: PointerEvent): void => {
    if (hold?.points.delete(id)) {
      if (hold.points.size) return rebase()
      const { element, over, moved: wasMoved } = hold
      hold = undefined
      root.classList.remove('dragging')
      for (const mark of [bin, down, across]) mark.classList.remove('over', 'on')
      if (over && type === 'pointerup') {
        haptic()
        els.splice(els.indexOf(element), 1)
      }
      if (wasMoved) maker.drawEls()
      else if (type === 'pointerup') tap = () => tapped(element)
    } else if (swipe?.id === id) {
      const step = swipeStep(clientX - swipe.at[0], clientY - swipe.at[1])
      swipe = undefined
      if (type !== 'pointerup') return
      if (step) swiped(step)
      else tap = () => tapped()
    }
  }
  frame.addEventListener('pointerup', lift)
  frame.addEventListener('pointercancel', lift)
  frame.addEventListener('click', event => {
    const then = tap
    tap = undefined
    if (then) return then()
    // By the keyboard.
    const element = event.detail
      ? undefined
      : els[Number((event.target as Element).closest<HTMLElement>('.se-live')?.dataset.el ?? -1)]
    if (element) tapped(element)
  })
}
