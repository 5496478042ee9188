// What stands in a section's place: the maintenance notice, and for guests a look at what is behind the sign-in.
import { app } from '../app'
import { $ } from '../dom'
import { html, nodes, type Markup } from '../markup'
import { S } from '../state'
import { I, SET_IC } from '../ui/icons'
import { shopHeader } from '../ui/page-head'
import { emptyState } from '../ui/states'

export function renderMaintenance(view: HTMLElement, label: string): void {
  view.replaceChildren(
    nodes(html`
      ${shopHeader(label)}
      ${emptyState({
        icon: SET_IC.wrench,
        title: `${label} موقتاً در دست تعمیر است`,
        line: S.maintMsg || 'این بخش به‌زودی دوباره فعال می‌شود. ممنون از صبرتان 🙏',
      })}
    `),
  )
}

interface Preview {
  icon: Markup
  title: string
  intro: string
  features: [icon: Markup, title: string, line: string][]
}

const GUEST_PREVIEWS: Record<string, Preview> = {
  configs: {
    icon: I.config,
    title: 'کانفیگ‌های من',
    intro: 'همهٔ سرویس‌هات یکجا، با مدیریتِ کامل',
    features: [
      [I.bolt, 'اتصالِ یک‌کلیکی', 'کانفیگ رو مستقیم به برنامه‌ت بفرست و فوری وصل شو'],
      [I.qr, 'کد QR + کپیِ همهٔ کانفیگ‌ها', 'سریع‌ترین راهِ افزودن روی هر دستگاه'],
      [I.refresh, 'تمدید و تغییرِ لینک', 'لینکِ سوخته رو لحظه‌ای تازه کن، حجم حفظ می‌مونه'],
    ],
  },
  wallet: {
    icon: I.wallet,
    title: 'کیف پول',
    intro: 'یک‌بار شارژ کن، آنی و بی‌دردسر بخر',
    features: [
      [I.wallet, 'شارژ با کارت یا رمزارز', 'کارت‌به‌کارت، تتر، BNB و TON — تشخیصِ خودکار'],
      [I.cart, 'خریدِ آنیِ سرویس', 'بدون انتظار، همون لحظه کانفیگت آماده‌ست'],
      [I.file, 'تاریخچهٔ شفاف', 'هر تراکنش و موجودی رو دقیق ببین'],
    ],
  },
  chat: {
    icon: I.chats,
    title: 'گفتگوها',
    intro: 'یک پیام‌رسانِ کاملِ امن، داخلِ همین اپ',
    features: [
      [I.chats, 'چتِ خصوصی، گروه و کانال', 'امن، سریع و فارسی'],
      [I.phone, 'تماس صوتی و تصویری', 'رایگان، با کیفیت'],
      [I.spark, 'استوری، استیکر و گیف', 'مثل بزرگ‌ترین اپ‌ها'],
    ],
  },
  support: {
    icon: I.support,
    title: 'پشتیبانی',
    intro: 'هر وقت لازم شد، کنارتیم',
    features: [
      [I.support, 'تیکتِ پشتیبانی', 'سوال یا مشکلت رو بپرس، سریع جواب می‌گیری'],
      [I.spark, 'انتقاد و پیشنهاد', 'با نظرت اپ رو بهتر می‌کنیم'],
      [I.config, 'راهنما و آموزش', 'آموزشِ اتصال + سوالاتِ متداول'],
    ],
  },
  account: {
    icon: I.profile,
    title: 'تنظیمات',
    intro: 'حساب، ظاهر و امکاناتِ شخصیِ تو',
    features: [
      [I.profile, 'پروفایلِ شخصی', 'نام، آواتار، شناسهٔ عددی و تم‌های متنوع'],
      [I.gift, 'دعوت دوستان = درآمد', 'با هر دوستی که با لینکت ثبت‌نام کنه، به تو پاداش می‌رسه'],
      [I.dl, 'دانلود و آموزش', 'برنامه‌های هر دستگاه + آموزشِ ویدیویی'],
    ],
  },
}

/** Shows a guest what the section offers; its button asks for an account and then opens the section itself. */
export function guestGateView(view: HTMLElement, reason: string): void {
  const known = Object.hasOwn(GUEST_PREVIEWS, reason) ? reason : 'account'
  const { icon, title, intro, features } = GUEST_PREVIEWS[known]!
  view.replaceChildren(
    nodes(html`
      ${shopHeader(title)}
      <div class="guest-preview">
        <div class="empty">
          <span class="empty-art">${icon}</span>
          <h3>${title}</h3>
          <p>${intro}</p>
        </div>
        <button class="button main wide" data-join>
          ${I.profile}
          <span>
            ثبت‌نام / ورود برای استفاده
            <small>سریع و رایگان</small>
          </span>
        </button>
        <ul class="rows">
          ${features.map(
            ([mark, name, line]) => html`
              <li class="row">
                <span class="mark-box">${mark}</span>
                <span class="row-body">
                  <b class="row-title">${name}</b>
                  <span class="row-line">${line}</span>
                </span>
              </li>
            `,
          )}
        </ul>
      </div>
    `),
  )
  $('[data-join]', view)!.onclick = () => app.requireAuth(known, () => app.switchTab(S.tab))
}
