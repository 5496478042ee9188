import { faNum } from '../../core/format'
import { attributes, html, type Markup } from '../../core/markup'

const STEPS = ['مبلغ', 'واریز', 'رسید']

/** Where in a top-up one is, counted from 1. */
export function tuSteps(now: number): Markup {
  return html`
    <ol class="topup-steps">
      ${STEPS.map(
        (
          label,
          at,
        ) => html`<li${at + 1 === now && attributes` aria-current="step"`} class="${at + 1 < now && 'is-done'}"><span>${
          at + 1 < now ? '✓' : faNum(at + 1)
        }</span>${label}</li>`,
      )}
    </ol>
  `
}
