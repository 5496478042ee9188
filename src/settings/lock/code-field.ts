// Where the code is typed. A password field keeps screen readers from saying the keys, but browsers save what lies in one,
// and fill it in by themselves: so no digit ever stays in it, and only typed ones count.
import { $ } from '../../core/dom'
import { html, type Markup } from '../../core/markup'
import { foldDigits } from '../../core/text'
import { MAX_DIGITS } from './code'
import './code-field.css'

/** Stands in the field for all digits. Without it some keyboards don't tell that something is deleted. */
const DOT = '•'

export const codeField = (id: string): Markup => html`
  <span class="code-field">
    <span class="code-dots" aria-hidden="true"></span>
    <input id="${id}" type="password" inputmode="numeric" autocomplete="one-time-code" />
  </span>
`

export class TypedCode {
  private digits = ''
  private isSelected = false
  readonly field: HTMLInputElement

  constructor(id: string, within: Element, changed?: () => void) {
    this.field = $<HTMLInputElement>(`#${id}`, within)!
    // Asked here: some keyboards select what they are about to delete.
    this.field.addEventListener('keydown', () => {
      this.isSelected = this.field.selectionStart !== this.field.selectionEnd
    })
    this.field.addEventListener('input', event => {
      const { inputType = '', data } = event as Partial<InputEvent>
      if (inputType.startsWith('delete'))
        this.text = this.isSelected || /Word|Line/.test(inputType) ? '' : this.digits.slice(0, -1)
      else if (/^insert(Text|CompositionText|FromPaste)$/.test(inputType))
        // With everything selected, what is typed takes its place.
        this.text = (this.field.value.includes(DOT) ? this.digits : '') + foldDigits(data ?? '').replace(/\D/g, '')
      else return this.draw()
      changed?.()
    })
  }

  get text(): string {
    return this.digits
  }
  set text(digits: string) {
    this.digits = digits.slice(0, MAX_DIGITS)
    this.draw()
  }

  private draw(): void {
    this.field.value = this.digits && DOT
    this.field.previousElementSibling!.textContent = DOT.repeat(this.digits.length)
  }
}
