// What people agree to when they register. Administrators may replace the text; this one always works.
import { $ } from '../../core/dom'
import { html, nodes, type Markup } from '../../core/markup'
import { api } from '../../core/net/api'
import { S } from '../../core/state'
import { mdLite } from '../../core/ui/md-lite'
import { closeSheet, sheet } from '../../core/ui/sheet'

declare module '../../core/state' {
  interface State {
    /** As the server last gave it, empty when it has none; absent until it has answered. */
    _terms?: string
  }
}

const TITLE = 'قوانین و حریمِ خصوصی'

export const DEFAULT_TERMS: string = `# ${TITLE}
با ساختنِ حساب، این موارد را می‌پذیری:

**۱. استفادهٔ درست** — سرویس برای استفادهٔ شخصی و قانونی است و مسئولیتِ آنچه می‌فرستی با خودت است.

**۲. حریمِ خصوصی** — پیام‌های خصوصی و گروهی رمزنگاری‌شده جابه‌جا و نگهداری می‌شوند و به هیچ شخصِ دیگری داده نمی‌شوند. شمارهٔ موبایلت فقط برای احرازِ هویت و بازیابیِ حساب است و به کسی داده نمی‌شود.

**۳. پرداخت‌ها** — شارژِ کیف‌پول و خریدها برگشت‌پذیر نیستند، مگر در خطای فنی. رسیدِ پرداخت را نگه دار.

**۴. حسابِ سالم** — حسابِ جعلی، تقلب در طرحِ دعوت یا ایجادِ اختلال در سرویس، به مسدود شدنِ حساب می‌رسد.

**۵. در دسترس بودن** — تلاش می‌کنیم سرویس همیشه برقرار باشد، اما قطعی ممکن است؛ مثلاً هنگامِ قطعِ اینترنت.

سؤالی داشتی، پشتیبانی کنارِ توست 💙`

/** The terms without their title, which stands over the sheet already. */
const withoutTitle = (text: string): Markup => mdLite(text.replace(`# ${TITLE}\n`, ''))

export function termsSheet(): void {
  sheet(html`<h2>${TITLE}</h2><div class="terms-text">${withoutTitle(S._terms || DEFAULT_TERMS)}</div>
    <div class="sheet-buttons"><button class="button main wide">متوجه شدم</button></div>`, panel => {
    $('.button', panel)!.onclick = closeSheet
    if (S._terms === undefined) void readTerms($('.terms-text', panel)!)
  })
}

async function readTerms(shown: HTMLElement): Promise<void> {
  try {
    const info = await api<{ terms?: unknown }>('/shop/info')
    S._terms = typeof info.terms === 'string' ? info.terms.trim() : ''
  } catch { return /* the built-in text stays, and the next opening asks again */ }
  if (S._terms && shown.isConnected) shown.replaceChildren(nodes(withoutTitle(S._terms)))
}
