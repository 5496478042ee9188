// A sheet with much to read or fill in. At a desk it stands in the empty pane beside its page, and the page stays alive.
import './long-sheet.css'
import { $ } from '../dom'
import { element, html, type Markup } from '../markup'
import { I } from './icons'
import { whenGone } from './layer'
import { sheet, type SheetOverlay } from './sheet'

export function longSheet(content: Markup, onMount: (panel: HTMLElement) => void): void {
  sheet(content, panel => {
    standBeside(panel)
    onMount(panel)
  })
}

/** On a phone, or with a chat in the pane, it stays a sheet like any other; the console has its own way. */
function standBeside(panel: HTMLElement): void {
  const overlay = panel.parentElement as SheetOverlay
  const page = $('#app:not(.area-admin) #mainView')
  const pane = $('#chatView:empty')
  const desk = matchMedia('(min-width: 900px)')
  if (!page || !pane || !desk.matches) return
  overlay.dataset.beside = ''
  // The keyboard may go from the sheet to the page and back.
  panel.removeAttribute('aria-modal')
  // Around it is the pane, and a backdrop only once a large phone is held upright again.
  overlay.onclick = ({ target }) => {
    if (target === overlay && !desk.matches) overlay.remove()
  }
  const button = element(html`
    <button class="icon-button sheet-close" aria-label="بستن">${I.x}</button>
  `)
  button.onclick = () => overlay.remove()
  overlay.append(button)
  // Beside another section, or over a chat that was opened, it would be a sheet that nobody asked for.
  const left = new MutationObserver(() => {
    if (!page.isConnected || pane.childElementCount) overlay.remove()
  })
  for (const place of [page.parentElement!, pane]) left.observe(place, { childList: true })
  whenGone(overlay, () => left.disconnect())
}
