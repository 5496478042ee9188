// Closing the app or parts of it for a while, and taking sections off the dock.
import { $ } from '../../core/dom'
import { html, type Markup } from '../../core/markup'
import { api } from '../../core/net/api'
import { admB, admDanger, admField, admSec, admSwitch, admSwOn, settingsSheet } from '../kit'

const CLOSABLE = [['store', 'فروشگاه'], ['vpn', 'وی‌پی‌ان (در فروشگاه)'], ['services', 'خدمات (در فروشگاه)'], ['configs', 'کانفیگ‌های من'], ['wallet', 'کیف‌پول'], ['chat', 'گفتگوها']] as const
const DOCK = [['chat', 'گفتگوها'], ['store', 'فروشگاه'], ['wallet', 'کیف‌پول']] as const

const switches = (kind: string, all: typeof CLOSABLE | typeof DOCK, chosen: string[] = []): Markup =>
  html`<section class="card adm-switches">${all.map(([key, label]) => admSwitch(`${kind}_${key}`, chosen.includes(key), { label }))}</section>`
const listed = (kind: string, all: typeof CLOSABLE | typeof DOCK): string => JSON.stringify(all.map(([key]) => key).filter(key => admSwOn(`${kind}_${key}`)))

export function adminMaintSheet(): Promise<unknown> {
  return settingsSheet({
    title: 'حالت تعمیر', ok: 'حالتِ تعمیر ذخیره شد ✅', reopen: adminMaintSheet,
    read: () => api<{ on?: boolean; sections?: string[]; msg?: string; hidden?: string[] }>('/admin/maint'),
    draw: ({ on, sections, msg, hidden }) => html`${admSec('بستن موقت', 'تب سرِ جایش می‌ماند ولی به‌جای محتوا پیامِ «در دست تعمیر» دیده می‌شود. مدیرها همیشه وارد می‌شوند.')}
      <section class="card adm-switches">${admSwitch('mtAll', on, { label: 'کلِ اپ', sub: 'همهٔ کاربران به‌جای اپ صفحهٔ تعمیر را می‌بینند' })}</section>${switches('mt', CLOSABLE, sections)}
      <section class="card">${admField('mtMsg', 'پیامی که کاربران می‌بینند', msg, { area: true, rows: 3, max: 300, ph: 'این بخش موقتاً در حال به‌روزرسانی است…' })}</section>
      ${admSec('حذف از نوار پایین', 'تب از نوارِ پایین برداشته می‌شود و هیچ راهی به آن نمی‌رسد؛ برای بخشی که مدتِ زیادی کنار گذاشته شده. مدیر همچنان می‌بیندش.')}${switches('hd', DOCK, hidden)}`,
    values: () => ({ maintenance: admB('mtAll'), maintenance_sections: listed('mt', CLOSABLE), maintenance_msg: $<HTMLTextAreaElement>('#mtMsg')!.value.trim(), hidden_sections: listed('hd', DOCK) }),
    ask: ({ maintenance }) => maintenance !== '1' || admDanger({ title: 'کل اپ بسته شود؟', body: 'کل اپ برای همهٔ کاربران بسته شود؟ فقط مدیرها می‌توانند وارد شوند.', ok: 'ببند' }),
  })
}
