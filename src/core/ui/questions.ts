// The ways to ask: `uiConfirm` and `uiAsk` above everything, leaving what is under it; `askConfirm` in the sheet, with room for a checkbox.
import { $, $$ } from '../dom'
import { attributes, element, html, type Markup } from '../markup'
import { ignoreHasty } from './double-taps'
import { holdFocus, whenGone } from './layer'
import { closeSheet, sheet } from './sheet'

/** A first line that ends in a colon, with a blank line under it, is the title. */
function titled(text: string): { title: string; body: string } {
  const [, title = '', body = text] = /^([^:\n]{2,40}):\n\n([^]+)$/.exec(text) ?? []
  return { title, body }
}

/** The dialog's overlay (class `ui-confirm`). */
export interface ConfirmOverlay extends HTMLElement {
  /** Answers no; Back calls it. */
  _no: () => void
}

/** Asks above everything. Whoever leaves without an answer gives `none`, unless `wire` puts something else in place of `_no`. */
export function uiAsk<T>(
  card: Markup,
  none: T,
  wire: (overlay: ConfirmOverlay, answer: (given: T | Promise<T>) => void) => void,
): Promise<T> {
  const overlay = element<ConfirmOverlay>(html`
    <div class="ui-confirm">${card}</div>
  `)
  return new Promise(resolve => {
    const answer = (given: T | Promise<T>): void => {
      removeEventListener('keydown', escape, true)
      overlay.remove()
      resolve(given)
    }
    // Only the newest dialog answers, and nothing under it hears the key.
    const escape = (event: KeyboardEvent): void => {
      if (event.key !== 'Escape' || $$('.ui-confirm').at(-1) !== overlay) return
      event.preventDefault()
      event.stopImmediatePropagation()
      overlay._no()
    }
    addEventListener('keydown', escape, true)
    overlay._no = () => answer(none)
    ignoreHasty(overlay)
    overlay.onclick = ({ target }) => {
      if (target === overlay || (target as Element).closest('[data-no]')) overlay._no()
    }
    document.body.append(overlay)
    holdFocus(overlay, overlay.firstElementChild as HTMLElement)
    wire(overlay, answer)
  })
}

/** A yes or no; every other way out is a no. */
export function uiConfirm(
  text: string,
  { ok = 'تأیید', cancel = 'انصراف', danger = false }: { ok?: string; cancel?: string; danger?: boolean } = {},
): Promise<boolean> {
  const { title, body } = titled(text)
  return uiAsk(
    html`
      <div
        class="ui-confirm-card"
        role="alertdialog"
        aria-modal="true"
        aria-label="${title ? `${title}: ${body}` : body}"
        tabindex="-1">
        ${
          title &&
          html`
            <h2>${title}</h2>
          `
        }
        <p>${body}</p>
        <div class="buttons">
          <button class="button" data-no>${cancel}</button>
          <button class="button ${danger ? 'danger' : 'main'}" data-yes>${ok}</button>
        </div>
      </div>
    `,
    false,
    (overlay, answer) => {
      const yes = $('[data-yes]', overlay)!
      yes.onclick = () => answer(true)
      setTimeout(() => yes.focus({ preventScroll: true }), 50)
    },
  )
}

export interface Question {
  title?: string
  body?: string | Markup
  ok?: string
  cancel?: string
  danger?: boolean
  /** It comes by itself, perhaps to somebody who is typing: no key answers it before it was chosen. */
  unasked?: boolean
  /** The label of a checkbox; none without it. */
  check?: string
  checked?: boolean
}

/** Asks in the bottom sheet. False however the sheet goes, unless it was confirmed. */
export function askConfirm({
  title,
  body,
  ok = 'تأیید',
  cancel = 'انصراف',
  danger,
  unasked,
  check,
  checked,
}: Question = {}): Promise<false | { check: boolean }> {
  return new Promise(resolve => {
    sheet(
      html`
        ${
          title &&
          html`
            <h2>${title}</h2>
          `
        }
        ${
          body &&
          html`
            <p class="question">${body}</p>
          `
        }
        ${
          check &&
          html`
            <label class="check">
              <input type="checkbox" ${checked && attributes` checked`} />
              ${check}
            </label>
          `
        }
        <div class="buttons question-buttons">
          <button class="button" data-no>${cancel}</button>
          <button class="button ${danger ? 'danger' : 'main'}" data-yes>${ok}</button>
        </div>
      `,
      panel => {
        const yes = $('[data-yes]', panel)!
        yes.onclick = () => {
          resolve({ check: $<HTMLInputElement>('input', panel)?.checked ?? false })
          closeSheet()
        }
        $('[data-no]', panel)!.onclick = closeSheet
        whenGone(panel, () => resolve(false))
        if (!unasked) setTimeout(() => yes.focus({ preventScroll: true }), 60)
      },
    )
  })
}
