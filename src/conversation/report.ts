import { $ } from '../core/dom'
import { tellFailure } from '../core/failures'
import { html } from '../core/markup'
import { api } from '../core/net/api'
import { busyButton } from '../core/ui/busy'
import { closeSheet, sheet } from '../core/ui/sheet'
import { toast } from '../core/ui/toast'

/** Tells the service's staff about somebody else's message. */
export function reportSheet(messageId: number): void {
  sheet(
    html`
      <h2>گزارش تخلف</h2>
      <label class="field">
        <span class="field-label">دلیل (اختیاری)</span>
        <span class="field-box"><input placeholder="مثلاً: اسپم، توهین…" autocomplete="off" /></span>
      </label>
      <button class="button danger wide sheet-buttons">ارسال گزارش</button>
    `,
    panel => {
      const send = $<HTMLButtonElement>('.button', panel)!
      const report = async (): Promise<void> => {
        const reason = $<HTMLInputElement>('input', panel)!.value
        try {
          await api('/reports', { method: 'POST', body: { target_type: 'message', target_id: messageId, reason } })
        } catch (failure) {
          return tellFailure(failure, 'گزارش ثبت نشد')
        }
        // Another sheet may have taken its place.
        if (panel.isConnected) closeSheet()
        toast('گزارش ثبت شد — مدیر بررسی می‌کند')
      }
      send.onclick = () => void busyButton(send, 'در حال ارسال…', report)
    },
  )
}
