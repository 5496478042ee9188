// A fresh link for a service whose old one is blocked or has got around.
import { $ } from '../../core/dom'
import { switchTab } from '../../core/frame/dock'
import { html } from '../../core/markup'
import { api, type ApiError } from '../../core/net/api'
import { S } from '../../core/state'
import { busyButton } from '../../core/ui/busy'
import { closeSheet, sheet } from '../../core/ui/sheet'
import { toast } from '../../core/ui/toast'
import { configListSheet } from './config-list'
import { saveLinks, type ServiceLinks } from '../records'

export function rotateSheet(id: number): void {
  sheet(html`<h2>تغییر لینک کانفیگ</h2>
    <p class="sheet-lead">یک لینک و کانفیگِ کاملاً تازه برایت ساخته می‌شود — مناسبِ زمانی که لینک فعلی مسدود شده. <b>نام، حجم باقی‌مانده و تاریخ انقضا دقیقاً حفظ می‌شوند.</b> فقط لینک قبلی از کار می‌افتد و باید لینک جدید را در برنامه‌ات وارد کنی.</p>
    <p class="form-error" role="alert"></p><button class="button main wide">ساخت لینک جدید</button>`, panel => {
    const button = $<HTMLButtonElement>('button', panel)!
    const error = $('.form-error', panel)!
    button.onclick = () => busyButton(button, 'در حال ساخت لینک جدید…', async () => {
      error.textContent = ''
      try {
        const fresh = await api<ServiceLinks | undefined>(`/services/${id}/rotate`, { method: 'POST' })
        if (!fresh) return
        const { sub_url, links } = fresh
        // The old ones are dead from now on, whatever happens to this page.
        await saveLinks(id, { sub_url, links }, true)
        toast('لینک جدید ساخته شد ✅ — همین حالا در برنامه‌ات جایگزینش کن')
        // Whoever is in a chat by now isn't led away.
        if (S.area === 'chat') return
        closeSheet()
        switchTab('myconfigs')
        configListSheet({ sub_url, links }, 'لینکِ تازه')
      } catch (failure) {
        const { message, handled } = failure as ApiError
        if (handled) return
        if (panel.isConnected) error.textContent = message || 'خطا'
        else toast(message || 'خطا')
      }
    })
  })
}
