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

/** One inside another, such as a sheet in a story, is as high as that. */
const heightOf = (layer: Element): number => Number(getComputedStyle(layer.closest('body > *')!).zIndex) || 0

/** Moves the focus to `first` and keeps the Tab key inside the layer until it has left the page. One that opens beneath another, such as a gate, gets the focus once that has gone. */
export function holdFocus(layer: HTMLElement, first: HTMLElement): void {
  if (!held.length) document.addEventListener('keydown', keepInside)
  keepSecondTap(layer)
  const one: Held = { layer, before: null }
  const above = held.findIndex(other => other.layer.isConnected && heightOf(other.layer) > heightOf(layer))
  if (above >= 0) {
    one.before = held[above]!.before
    held[above]!.before = first
    held.splice(above, 0, one)
  } else {
    // A layer that takes another's place gives the focus back to where that one had it from.
    one.before = placeOfFocus() ?? held.find(other => !other.layer.isConnected)?.before ?? null
    held.push(one)
    first.focus({ preventScroll: true })
  }
  whenGone(layer, () => {
    held = held.filter(other => other !== one)
    if (!held.length) document.removeEventListener('keydown', keepInside)
    giveBack(one.before)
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
