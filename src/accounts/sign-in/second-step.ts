// The field for the six digits that an account may want beside its password. It shows once the server has asked for them.
import { $ } from '../../core/dom'
import { html, type Markup } from '../../core/markup'
import { foldDigits } from '../../core/text'
import { I } from '../../core/ui/icons'

export const secondStepField = (id: string): Markup => html`
  <label class="field" data-second-step hidden>
    <span class="field-label">کد تأیید دومرحله‌ای</span>
    <span class="field-box">
      ${I.lock}
      <input
        id="${id}"
        class="ltr"
        inputmode="numeric"
        maxlength="6"
        autocomplete="one-time-code"
        placeholder="------" />
    </span>
    <span class="field-hint">کدِ شش‌رقمیِ برنامهٔ احرازِ هویتت</span>
  </label>
`

/** Nothing until the server has asked. */
export function secondStepCode(form: HTMLElement): string | undefined {
  const field = $('[data-second-step]', form)!
  return field.hidden ? undefined : foldDigits($<HTMLInputElement>('input', field)!.value).replace(/\D/g, '')
}
