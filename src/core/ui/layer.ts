// What lies over the screen keeps the keyboard's focus while it is there, and gives it back whichever way it goes.
import { focused, giveBack } from './focus'
import { $$ } from '../dom'

/** Runs `then` once the element has left the page, whoever took it away. */
export function whenGone(layer: Element, then: () => void): void {
  if (!layer.isConnected) return then()
  const watch = new MutationObserver(() => {
    if (layer.isConnected) return
    watch.disconnect()
    then()
  })
  watch.observe(document.body, { childList: true })
}

interface Held {
  layer: HTMLElement
  before: HTMLElement | null
}
let held: Held[] = []

const DOUBLE_TAP_MS = 350
const SAME_PLACE_PX = 24

/** A tap ends the layer or section, or opens another over it, and the second one of a double tap would fall on what is there now: it does nothing. */
export function keepSecondTap(layer: HTMLElement): void {
  layer.addEventListener(
    'click',
    ({ clientX: x, clientY: y, timeStamp }) => {
      const ignore = (event: MouseEvent): void => {
        if (event.timeStamp - timeStamp > DOUBLE_TAP_MS) return
        // The keyboard's clicks have no place, and no `detail`.
        if (
          layer.contains(event.target as Node) ||
          (event.type === 'click' && !event.detail) ||
          Math.hypot(event.clientX - x, event.clientY - y) > SAME_PLACE_PX
        )
          return
        event.preventDefault()
        event.stopImmediatePropagation()
      }
      const ended = new AbortController()
      for (const kind of ['pointerdown', 'mousedown', 'click', 'dblclick'] as const)
        addEventListener(kind, ignore, { capture: true, signal: ended.signal })
      // A slow phone may take as long to get to the second one.
      setTimeout(() => ended.abort(), 5 * DOUBLE_TAP_MS)
    },
    true,
  )
}

/** Where and when the newest tap began. */
let newest = { x: 0, y: 0, time: -Infinity, mouse: false }
addEventListener(
  'pointerdown',
  ({ clientX: x, clientY: y, timeStamp: time, pointerType }) => {
    newest = { x, y, time, mouse: pointerType === 'mouse' }
  },
  true,
)

/** What a tap calls up is there within this time; what comes later comes unexpected. */
const CALLED_MS = 1000
/** Where a mouse has called up what opens now, if this is a desk. */
export function mousePlace(): { x: number; y: number } | null {
  return newest.mouse && performance.now() - newest.time < CALLED_MS && matchMedia('(min-width: 900px)').matches
    ? newest
    : null
}

/** Shorter than a sheet takes to rise. */
const HASTY_MS = 280

/** For what comes over the screen now: says whether a tap was meant for what stood there before. It is the second one of the double tap that called it up, or any when nobody did. */
export function hastyTaps(): (tap: MouseEvent) => boolean {
  const opened = performance.now()
  const { x, y, time } = newest
  return ({ clientX, clientY, timeStamp }) =>
    timeStamp - opened < HASTY_MS && (opened - time > CALLED_MS || Math.hypot(clientX - x, clientY - y) < SAME_PLACE_PX)
}

let newlyFocused: HTMLElement | undefined
addEventListener(
  'focusin',
  ({ target }) => {
    newlyFocused = target as HTMLElement
  },
  true,
)

/** Where the focus is; a button that is busy until its layer has come has lost it, and will want it back. */
export function placeOfFocus(): HTMLElement | null {
  return focused() ?? (newlyFocused?.matches(':disabled') ? newlyFocused : null)
}

/** Moves the focus to `first` and keeps the Tab key inside the layer until it has left the page. */
export function holdFocus(layer: HTMLElement, first: HTMLElement): void {
  // A layer that takes another's place gives the focus back to where that one had it from.
  const before = placeOfFocus() ?? held.find(other => !other.layer.isConnected)?.before ?? null
  if (!held.length) document.addEventListener('keydown', keepInside)
  held.push({ layer, before })
  keepSecondTap(layer)
  first.focus({ preventScroll: true })
  whenGone(layer, () => {
    held = held.filter(other => other.layer !== layer)
    if (!held.length) document.removeEventListener('keydown', keepInside)
    giveBack(before)
  })
}

const STOPS = 'a[href], button, input, select, textarea, [tabindex], [contenteditable]'

function keepInside(event: KeyboardEvent): void {
  // One that stands beside the list leaves it within reach.
  const layer = held.filter(other => other.layer.isConnected && !('beside' in other.layer.dataset)).at(-1)?.layer
  const at = focused()
  // Focus in a place that isn't ours belongs to a layer above, such as a call.
  if (event.key !== 'Tab' || !layer || (at && !layer.contains(at))) return
  const stops = $$(STOPS, layer).filter(
    stop => stop.tabIndex >= 0 && !stop.matches(':disabled') && stop.getClientRects().length,
  )
  const [first, last] = [stops[0], stops.at(-1)]
  const leaving = !at || at === (event.shiftKey ? first : last) || (event.shiftKey && !stops.includes(at))
  if (!first || leaving) {
    event.preventDefault()
    ;(event.shiftKey ? last : first)?.focus()
  }
}
