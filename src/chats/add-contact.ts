import type { Contact } from './types'
import { refreshContacts } from './contact-list'
import { $ } from '../core/dom'
import { wordsOf } from '../core/failures'
import { html } from '../core/markup'
import { api } from '../core/net/api'
import { busyButton } from '../core/ui/busy'
import { closeSheet, sheet } from '../core/ui/sheet'
import { toast } from '../core/ui/toast'

/** The sheet to add one contact by hand; `onDone` runs once it is saved, if the sheet is still there. */
export function addByPhoneSheet(onDone?: () => void): void {
  sheet(
    html`
      <h2>افزودن با شماره</h2>
      <form class="sheet-form" novalidate>
        <p class="muted">شمارهٔ دوستت رو وارد کن؛ اگه عضو باشه می‌تونی مستقیم باهاش چت کنی.</p>
        <label class="field">
          <span class="field-label">نام (اختیاری)</span>
          <span class="field-box"><input name="person" placeholder="مثلاً: تاوو" autocomplete="off" dir="auto" /></span>
        </label>
        <label class="field">
          <span class="field-label">شماره موبایل</span>
          <span class="field-box ltr">
            <input name="phone" type="tel" inputmode="tel" placeholder="09123456789" autocomplete="off" />
          </span>
        </label>
        <p class="form-error" role="alert"></p>
        <button class="button main wide">افزودن</button>
      </form>
    `,
    panel => {
      const form = $<HTMLFormElement>('form', panel)!
      const error = $('.form-error', form)!
      const value = (name: string): string => $<HTMLInputElement>(`[name="${name}"]`, form)!.value
      $('[name="phone"]', form)!.focus({ preventScroll: true })
      form.onsubmit = event => {
        event.preventDefault()
        void busyButton($<HTMLButtonElement>('.main', form)!, 'افزودن', async () => {
          error.textContent = ''
          let answer: { contact: Contact }
          try {
            answer = await api('/contacts', { method: 'POST', body: { name: value('person'), phone: value('phone') } })
          } catch (failure) {
            error.textContent = wordsOf(failure)
            return
          }
          void refreshContacts()
          const { user } = answer.contact
          toast(user ? `🎉 ${user.display_name} عضو است!` : '✅ ذخیره شد — هنوز عضو نشده')
          if (!panel.isConnected) return
          closeSheet()
          onDone?.()
        })
      }
    },
  )
}
