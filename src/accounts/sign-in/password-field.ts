// A field for a password: an eye shows what was typed, and a meter how strong a new one is.
import { $, $$ } from '../../core/dom'
import { html, nodes, type Markup } from '../../core/markup'
import { I } from '../../core/ui/icons'
import { passwordStrength } from './password-strength'

export function passwordField(id: string, label: string, kind: 'current' | 'new'): Markup {
  return html`
    <div class="field" data-password>
      <label class="field-label" for="${id}">${label}</label>
      <span class="field-box">
        ${I.lock}
        <input
          id="${id}"
          name="${kind === 'new' ? 'new-password' : 'password'}"
          class="ltr"
          type="password"
          autocomplete="${kind}-password"
          autocapitalize="none"
          autocorrect="off"
          spellcheck="false" />
        <button type="button" class="icon-button muted" data-show aria-label="نمایش رمز" aria-pressed="false">
          ${I.eye}
        </button>
      </span>
      ${
        kind === 'new' &&
        html`
          <span class="strength" aria-live="polite">
            <i></i>
            <i></i>
            <i></i>
            <i></i>
            <span></span>
          </span>
        `
      }
    </div>
  `
}

/** Makes the eyes and meters of a form's password fields work. */
export function wirePasswordFields(form: HTMLElement, judge = passwordStrength): void {
  for (const field of $$('[data-password]', form)) {
    const input = $<HTMLInputElement>('input', field)!
    const eye = $('[data-show]', field)!
    const meter = $('.strength', field)
    eye.onclick = () => {
      const shown = input.type === 'password'
      input.type = shown ? 'text' : 'password'
      eye.setAttribute('aria-pressed', String(shown))
      eye.replaceChildren(nodes(shown ? I.eyeOff : I.eye))
      input.focus({ preventScroll: true })
    }
    if (!meter) continue
    const measure = (): void => show(meter, judge(input.value))
    input.oninput = measure
    measure()
  }
}

function show(meter: HTMLElement, { level, label }: ReturnType<typeof passwordStrength>): void {
  meter.dataset.level = String(level)
  $$('i', meter).forEach((bar, at) => bar.classList.toggle('on', at < level))
  $('span', meter)!.textContent = label
}
