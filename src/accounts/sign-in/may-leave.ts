import { $ } from '../../core/dom'
import { html } from '../../core/markup'
import { uiAsk } from '../../core/ui/questions'

interface Question {
  title: string
  why: string
  yes: string
  no: string
}

/** Whether a password may go to the server as it is. Whoever leaves, or presses what is nearest, keeps theirs: only one answer hands it over. */
export function mayLeave({ title, why, yes, no }: Question): Promise<boolean> {
  return uiAsk(
    html`
      <div class="ui-confirm-card" role="alertdialog" aria-modal="true" aria-label="${`${title} ${why}`}" tabindex="-1">
        <h2>${title}</h2>
        <p>${why}</p>
        <div class="buttons">
          <button class="button" data-yes>${yes}</button>
          <button class="button main" data-no>${no}</button>
        </div>
      </div>
    `,
    false,
    (overlay, answer) => {
      $('[data-yes]', overlay)!.onclick = () => answer(true)
    },
  )
}
