import { $$ } from '../dom'

/** Layers that hold back whatever would open by itself. A call counts while it is minimised too, and so does a celebration with the pointer after it. */
const HOLDING = [
  'onboard-overlay',
  'upd-modal',
  'sheet-overlay',
  'auth-overlay',
  'boot-fail',
  'notif-ask',
  'callUI',
  'gate-ov',
  'ctxOverlay',
  'rw-ov',
  'coach',
]

const seen = (layer: HTMLElement): boolean =>
  layer.getClientRects().length > 0 && getComputedStyle(layer).visibility !== 'hidden'

/** Is any of these layers, named by class or id, in the page? With `visible` a hidden one doesn't count. */
export function screenBusy(kinds: readonly string[] = HOLDING, { visible = false } = {}): boolean {
  const layers = $$(kinds.map(kind => `.${kind}, #${kind}`).join())
  return visible ? layers.some(seen) : layers.length > 0
}
