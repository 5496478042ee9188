// Which browsers may go on without the app.
import { html } from '../../core/markup'
import { api } from '../../core/net/api'
import type { AppConfig } from '../../core/config'
import { $ } from '../../core/dom'
import { S } from '../../core/state'
import { admB, admErr, admField, admSec, admSwitch, admSwOn, settingsSheet } from '../kit'

const LINKS = [['gtWin', 'ویندوز (۶۴ بیتی)', 'desktop_windows'], ['gtWin32', 'ویندوز (۳۲ بیتی)', 'desktop_windows32'], ['gtMac', 'مک', 'desktop_mac']] as const

const links = (): string[] => LINKS.map(([id]) => $<HTMLInputElement>(`#${id}`)!.value.trim())

export function adminGatesSheet(): Promise<unknown> {
  return settingsSheet<AppConfig>({
    title: 'نصب اجباری اپ', ok: 'نصبِ اجباری ذخیره شد ✅', reopen: adminGatesSheet, read: () => api<AppConfig>('/config'),
    draw: ({ gates = {} }) => html`<p class="adm-note">فقط برای کسی که از مرورگر باز می‌کند: می‌تواند بگردد، ولی با ثبت‌نام، ورود یا هر کارِ دیگر صفحهٔ دانلودِ اپ (بسته به دستگاهش) می‌آید. مدیر همیشه معاف است.</p>
      <section class="card adm-switches">${admSwitch('gtAnd', gates.install_android !== false, { label: 'اندروید', sub: 'فقط با اپِ اندروید' })}${
        admSwitch('gtIos', gates.install_ios !== false, { label: 'آیفون', sub: 'فقط بعد از «افزودن به صفحهٔ اصلی»' })}${
        admSwitch('gtDesk', gates.install_desktop !== false, { label: 'ویندوز و مک', sub: 'فقط با اپِ دسکتاپ' })}</section>
      ${admSec('لینکِ اپِ دسکتاپ', 'تا لینک یک پلتفرم خالی است، آن پلتفرم آزاد است.')}<section class="card adm-form">${
        LINKS.map(([id, label, field]) => admField(id, label, gates[field], { ltr: true, max: 300, ph: 'https://…', mode: 'url' }))}</section>
      ${admSec('اعلان‌ها')}<section class="card adm-locked"><b>🔒 اعلان‌ها همیشه اجباری است</b><p>بعد از ورود، تا اعلان را روشن نکند جلو نمی‌رود — اندروید، آیفون، ویندوز و مک.</p></section>`,
    values: () => {
      const [windows, windows32, mac] = links() as [string, string, string]
      return {
        gate_install_android: admB('gtAnd'), gate_install_ios: admB('gtIos'), gate_install_desktop: admB('gtDesk'),
        app_desktop_windows: windows, app_desktop_windows32: windows32, app_desktop_mac: mac,
      }
    },
    check: () => { if (links().some(link => link && !/^https:\/\/\S+$/i.test(link))) throw admErr('لینک باید با https:// شروع شود') },
    saved: () => {
      const [windows, windows32, mac] = links() as [string, string, string]
      S.gates = {
        ...S.gates, install_android: admSwOn('gtAnd'), install_ios: admSwOn('gtIos'), install_desktop: admSwOn('gtDesk'),
        desktop_windows: windows, desktop_windows32: windows32, desktop_mac: mac,
      }
    },
  })
}
