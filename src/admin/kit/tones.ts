// The nine colours that a card, a tag or a ribbon can wear.
import { html, type Markup } from '../../core/markup'
import { TONES, toneOf } from '../../core/pure/shop-rules'

const NAMES: Record<(typeof TONES)[number], string> = {
  violet: 'بنفش',
  blue: 'آبی',
  green: 'سبز',
  orange: 'نارنجی',
  red: 'قرمز',
  pink: 'صورتی',
  gold: 'طلایی',
  teal: 'فیروزه‌ای',
  slate: 'خاکستری',
}

/** The chosen colour is its `data-v`, and a choice tells `adm-change`. */
export function admTones(id: string, current: string | undefined, label: string): Markup {
  const chosen = toneOf(current)
  return html`
    <div class="field adm-fld">
      <span class="field-label">${label}</span>
      <div class="adm-tones" id="${id}" data-v="${chosen}" role="group" aria-label="${label}">
        ${TONES.map(
          tone => html`
            <button type="button" class="${tone}" data-k="${tone}" aria-pressed="${String(tone === chosen)}">
              ${NAMES[tone]}
            </button>
          `,
        )}
      </div>
    </div>
  `
}
