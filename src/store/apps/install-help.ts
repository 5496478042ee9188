// What helps when the app won't install.
import './apps.css'
import { $ } from '../../core/dom'
import { gateSteps } from '../../core/frame/platform'
import { html, type Markup } from '../../core/markup'
import { PUBLIC_ORIGIN } from '../../core/net/origins'
import { apkPublicUrl } from '../../core/net/package-link'
import { S } from '../../core/state'
import { I } from '../../core/ui/icons'
import { sheet } from '../../core/ui/sheet'
import { copyToast } from '../../core/ui/copy-toast'

const name = (): Markup => html`
  <bdi>${S.appName || 'Vesk'}</bdi>
`
const latin = (words: string): Markup => html`
  <b class="ltr">${words}</b>
`
const steps = (...rows: Markup[]): Markup => gateSteps(rows.map(row => ['', row] as const))

export function installHelp(platform: string, size: string): void {
  if (platform === 'android') apkHelpSheet(size)
  else desktopHelpSheet(platform)
}

function apkHelpSheet(size: string): void {
  sheet(html`
    <h2>نصب نشد؟</h2>
    ${steps(
      html`
        <b>دانلود کامل شده؟</b>
        ${size ? ` حجم فایل باید ${size} باشد؛ اگر کمتر است، دوباره دانلود کن.` : ' اگر نه، دوباره دانلود کن.'}
      `,
      html`
        <b>اجازهٔ نصب</b>
        را به برنامه‌ای بده که فایل را با آن باز می‌کنی (مرورگر یا My Files).
      `,
      html`
        <b>سامسونگ:</b>
        تنظیمات ← امنیت ←
        <span class="ltr">Auto Blocker</span>
        را موقتاً خاموش کن.
      `,
      html`
        <b>شیائومی / ردمی / پوکو</b>
        («${''}
        <span class="ltr">package appears to be invalid</span>
        ${''}»): فایل را از برنامهٔ ${latin('File Manager')} باز کن، نه از لیستِ دانلودها؛ اگر نشد، فایلِ کامل را از دکمهٔ
        زیر بگیر.
      `,
      html`
        <b>حافظه:</b>
        دست‌کم ۳۰۰ مگابایت جای خالی لازم است.
      `,
      html`
        <b>نسخهٔ قدیمی ${name()} روی گوشی است؟</b>
        فقط اگر هیچ‌کدام کمک نکرد پاکش کن، و اول فایلِ کامل را با مرورگر دانلود کن تا بتوانی دوباره نصبش کنی. حساب و
        سرویس‌هایت می‌مانند و با رمزت برمی‌گردند؛ پیام‌های نفرستاده و چت‌های مخفی پاک می‌شوند.
      `,
    )}
    <a class="button wide" href="${apkPublicUrl(true)}" target="_blank" rel="noopener noreferrer">
      دانلودِ فایلِ کامل (برای همهٔ گوشی‌ها)
    </a>
  `)
}

function desktopHelpSheet(platform: string): void {
  sheet(
    platform === 'mac'
      ? html`
          <h2>باز نشد؟</h2>
          ${steps(
            html`
              فایل را باز کن و Vesk را داخل پوشهٔ ${latin('Applications')} بکش.
            `,
            html`
              بار اول روی آیکون راست‌کلیک ← ${latin('Open')} بزن و دوباره ${latin('Open')}.
            `,
            html`
              اگر باز هم نشد: ${latin('System Settings')} ← ${latin('Privacy & Security')} ← ${latin('Open Anyway')}.
            `,
          )}
        `
      : html`
          <h2>نصب نشد؟</h2>
          ${steps(
            html`
              اگر پنجرهٔ آبی ویندوز آمد: ${latin('More info')} ← ${latin('Run anyway')}.
            `,
            html`
              ویندوز ۳۲ بیتی داری؟ از دکمهٔ «نسخهٔ ۳۲ بیتی» بگیر.
            `,
            html`
              آنتی‌ویروس جلویش را گرفت؟ یک بار اجازه بده — موتور VPN داخل برنامه است.
            `,
          )}
        `,
  )
}

export function iosInstallSheet(): void {
  sheet(
    html`
      <h2>آیفون — وب‌اپِ ${name()}</h2>
      <p>روی آیفون فروشگاهی در کار نیست: همین صفحه از Safari روی صفحهٔ خانه می‌نشیند و مثل اپ باز می‌شود.</p>
      ${steps(
        html`
          لینک را در Safari باز کن
        `,
        html`
          دکمهٔ اشتراک‌گذاری را بزن
        `,
        html`
          ${latin('Add to Home Screen')} را انتخاب کن
        `,
      )}
      <button class="button main wide" data-send>${I.share}ارسالِ لینک</button>
    `,
    panel => {
      $('[data-send]', panel)!.onclick = () => {
        const url = PUBLIC_ORIGIN()
        if ('share' in navigator)
          navigator.share({ title: S.appName || 'Vesk', url }).catch(() => {
            /* dismissed */
          })
        else void copyToast(url, 'لینک کپی شد ✅')
      }
    },
  )
}
