// The bottom sheet. A new one takes the old one's place; only a call's own lies above it.
import { $ } from '../dom'
import { element, html, type Markup } from '../markup'
import { ignoreHasty } from './double-taps'
import { holdFocus } from './layer'

/** What others may set on the overlay (class `sheet-overlay`). Its `onclick`, the tap on the backdrop, may be replaced as well. */
export interface SheetOverlay extends HTMLElement {
  /** Back calls it in place of closing the sheet. */
  _back?: () => void
}

/** Opens the sheet; `onMount` wires its controls. `above`: a call's own, which leaves what is being written beneath it. */
export function sheet(content: Markup, onMount?: (panel: HTMLElement) => void, above = false): void {
  if (!above) closeSheet()
  const overlay = element<SheetOverlay>(html`
    <div class="sheet-overlay">
      <div class="sheet" role="dialog" aria-modal="true" tabindex="-1">
        <div class="grab"></div>
        ${content}
      </div>
    </div>
  `)
  const panel = overlay.firstElementChild as HTMLElement
  const title = $('h1, h2, h3', panel)
  if (title) panel.setAttribute('aria-labelledby', (title.id ||= above ? 'callSheetTitle' : 'sheetTitle'))
  // Comes first: Android's WebView 88 hands a tap on the backdrop to its listeners in their order.
  ignoreHasty(overlay)
  overlay.onclick = event => {
    if (event.target === overlay) overlay.remove()
  }
  document.body.append(overlay)
  holdFocus(overlay, panel)
  onMount?.(panel)
}

export function closeSheet(): void {
  $('.sheet-overlay')?.remove()
}
