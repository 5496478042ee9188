// Words that are often written into a field, a tap each.
import { html, type Markup } from '../../core/markup'

/** Stands after the field with this id. */
export function admQuick(id: string, words: readonly string[]): Markup {
  return html`
    <div class="adm-quick">
      ${words.map(
        text => html`
          <button type="button" class="chip" translate="no" data-quick="${id}">${text}</button>
        `,
      )}
    </div>
  `
}

/** A second tap takes the words out again. It counts as typing. */
export function fillQuick(chip: HTMLElement): void {
  const field = document.getElementById(chip.dataset.quick!) as HTMLInputElement
  const words = chip.textContent
  field.value = field.value === words ? '' : words
  field.dispatchEvent(new Event('input', { bubbles: true }))
}
