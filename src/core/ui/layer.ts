// What lies over the screen keeps the keyboard's focus while it is there, and gives it back whichever way it goes.
import { keepSecondTap } from './double-taps'
import { focused, giveBack } from './focus'
import { $, $$ } from '../dom'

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

/** Puts a gate before the app. A small call stays above it, with its red button. */
export function showGate(gate: HTMLElement, first = gate): void {
  document.body.insertBefore(gate, $('#callBar, #callPip'))
  holdFocus(gate, first)
}

const STOPS = 'a[href], button, input, select, textarea, [tabindex], [contenteditable]'

function keepInside(event: KeyboardEvent): void {
  // A sheet that stands beside its page doesn't hold the focus: the page stays within reach.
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
