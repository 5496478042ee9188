import { $ } from '../dom'
import { faNum } from '../format'
import { element, html } from '../markup'
import { S } from '../state'
import { I, SET_IC } from '../ui/icons'
import { holdFocus } from '../ui/layer'
import { toast } from '../ui/toast'

/** The card that tells what this version brought. */
export function changelogPopup(): void {
  if (!S.changelog?.length) return toast('فعلاً تغییری ثبت نشده')
  const overlay = element(html`
    <div class="onboard-overlay">
      <div class="onboard-card" role="dialog" aria-modal="true" aria-labelledby="whatsNewTitle" tabindex="-1">
        <button class="icon-button" data-close aria-label="بستن">${I.x}</button>
        <span class="empty-art">${SET_IC.box}</span>
        <h2 id="whatsNewTitle">نسخهٔ جدید رسید!</h2>
        <p>${S.version && `نسخهٔ ${faNum(S.version)} — `}این‌ها رو بهتر کردیم:</p>
        <ul>
          ${S.changelog.map(
            line => html`
              <li>
                ${I.bolt}
                <span dir="auto">${line}</span>
              </li>
            `,
          )}
        </ul>
        <button class="button main wide" data-close>عالیه، ادامه می‌دم</button>
      </div>
    </div>
  `)
  overlay.onclick = ({ target }) => {
    if (target === overlay || (target as Element).closest('[data-close]')) overlay.remove()
  }
  document.body.append(overlay)
  holdFocus(overlay, $('.onboard-card', overlay)!)
}
