import { $ } from '../../core/dom'
import { fill, html, type Markup } from '../../core/markup'

export function callButton(id: string, label: string, drawing: Markup, look = ''): Markup {
  return html`
    <button id="${id}" class="call-button ${look}">
      <span class="call-disc">${drawing}</span>
      <span>${label}</span>
    </button>
  `
}

/** White and pressed exactly while what it names is on. */
export function setButton(button: HTMLElement | null, on: boolean, drawing?: Markup): void {
  if (!button) return
  button.classList.toggle('on', on)
  button.setAttribute('aria-pressed', String(on))
  if (drawing) fill($('.call-disc', button)!, drawing)
}
