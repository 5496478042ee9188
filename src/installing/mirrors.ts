// The service's other addresses, for networks that block this one.
import { $ } from '../core/dom'
import { attributes, html } from '../core/markup'
import { altOrigins, API_ORIGIN, PUBLIC_ORIGIN } from '../core/net/origins'
import { NATIVE } from '../core/shell'
import { I } from '../core/ui/icons'
import { sheet } from '../core/ui/sheet'

export function mirrorSheet(): void {
  const here = NATIVE ? API_ORIGIN || PUBLIC_ORIGIN() : location.origin
  const others = NATIVE ? [] : altOrigins()
  const about = NATIVE
    ? 'اپ خودش بینِ نشانی‌های سرور هر کدام را که در دسترس باشد انتخاب می‌کند — لازم نیست کاری بکنی.'
    : others.length
      ? 'اگر یکی از نشانی‌ها روی شبکه‌ات باز نشد یا کند بود، از نشانیِ دیگر وارد شو. همه به همان حسابِ تو وصل‌اند — فقط یک‌بار روی نشانیِ جدید دوباره وارد می‌شوی.'
      : 'فعلاً نشانیِ جایگزینی تنظیم نشده است.'
  sheet(
    html`
      <h2>دسترسیِ جایگزین</h2>
      <p>${about}</p>
      <div class="sheet-rows">
        ${[here, ...others].map(
          origin => html`
            <button class="row" data-origin="${origin}" ${origin === here && attributes`disabled`}>
              <span class="row-body">
                <span class="row-title ltr">${origin.replace(/^https?:\/\//, '')}</span>
                <span class="row-line">${origin === here ? 'همین حالا روی این نشانی هستی' : 'رفتن به این نشانی'}</span>
              </span>
              ${
                origin === here
                  ? html`
                      <span class="tag">فعلی</span>
                    `
                  : I.chev
              }
            </button>
          `,
        )}
      </div>
    `,
    panel => {
      $('.sheet-rows', panel)!.onclick = ({ target }) => {
        const origin = (target as Element).closest<HTMLElement>('[data-origin]')?.dataset.origin
        if (!NATIVE && origin && origin !== location.origin && origin.startsWith('https://'))
          location.href = `${origin}/`
      }
    },
  )
}
