// The upright slider at the edge, for the size of words and the width of the pen.
import { html, type Markup } from '../../core/markup'

export function sizeHtml(label: string, least: number, most: number, size: number): Markup {
  return html`
    <label class="sx-size">
      <input type="range" min="${least}" max="${most}" value="${size}" aria-label="${label}" />
    </label>
  `
}

export function wireSize(slider: HTMLElement, changed: (size: number) => void): void {
  const field = slider.firstElementChild as HTMLInputElement
  field.oninput = () => changed(Number(field.value))
}
