// Whoever works by keyboard, or listens, keeps a place when what had the focus is taken away: beside it, else on the screen that is left.
import { beginAtHeading, focused } from './focus'
import { $, $$ } from '../dom'

/** What gives the focus back by itself has its turn first. */
const PATIENCE_MS = 60
const STOPS = 'a[href], button, input, select, textarea, [tabindex="0"]'

let last: HTMLElement | null = null
/** A finger or a mouse needs no place. */
let byKey = false
let giving: ReturnType<typeof setTimeout> | undefined

export function keepPlace(): void {
  addEventListener('pointerdown', () => (byKey = false), true)
  addEventListener('keydown', () => (byKey = true), true)
  // A screen reader's click has neither a pointer nor a key.
  addEventListener('click', ({ detail }) => (byKey ||= !detail), true)
  addEventListener('focusin', ({ target }) => (last = target as HTMLElement), true)
  new MutationObserver(changes => {
    const lost = last
    if (!byKey || !lost || lost.isConnected || focused()) return
    last = null
    const change = changes.find(({ removedNodes }) => [...removedNodes].some(part => part.contains(lost)))
    if (!change) return
    // A menu gives the focus back to its row, and the row goes a moment later: what was lost last counts.
    clearTimeout(giving)
    giving = setTimeout(() => {
      if (focused()) return
      beside(change)?.focus({ preventScroll: true })
      if (!focused()) beginAgain(change.target as Element)
    }, PATIENCE_MS)
  }).observe(document.body, { childList: true, subtree: true })
}

/** The next one of a list, or at its end the one before. */
function beside({ target, nextSibling: next }: MutationRecord): HTMLElement | undefined {
  if (target === document.body || !target.isConnected) return undefined
  const stops = $$(STOPS, target as Element).filter(stop => !stop.matches(':disabled') && stop.getClientRects().length)
  const follows = (stop: Element): boolean =>
    stop === next || !!(next!.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING)
  return (next?.isConnected && stops.find(follows)) || stops.at(-1)
}

const LAYER = '[role$="dialog"]:not([hidden])'

/** On the screen that it was on; where that is gone too, on the uppermost one. */
function beginAgain(place: Element): void {
  const above = $$(LAYER).at(-1)
  const screen =
    (place.isConnected && place.closest<HTMLElement>(`${LAYER}, #chatView.open, #mainView`)) ||
    (above ?? $('#chatView.open') ?? $('#mainView'))
  if (screen?.id === 'mainView') beginAtHeading(screen)
  else screen?.focus({ preventScroll: true })
}
