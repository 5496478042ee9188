// How long the log is kept.
import { $ } from '../../core/dom'
import { faNum } from '../../core/format'
import { attributes, fill, html } from '../../core/markup'
import { api } from '../../core/net/api'
import { uiConfirm } from '../../core/ui/questions'
import { toast } from '../../core/ui/toast'
import { insist, outcomeOpen, whyFailed } from '../kit'

const PERIODS = [30, 90, 180, 365, 730]

/** `again` reads the log anew: when entries have gone, and when nobody knows whether they have. */
export function retention(place: HTMLElement, days: number, again: () => void): void {
  if (place.dataset.days === String(days)) return
  place.dataset.days = String(days)
  place.hidden = false
  const periods = [...new Set([...PERIODS, days])].sort((one, other) => one - other)
  fill(
    place,
    html`
      لاگ‌ها
      <span class="field-box">
        <select aria-label="مدتِ نگهداری">
          ${periods.map(
            period => html`
              <option value="${period}" ${period === days && attributes` selected`}>${faNum(period)} روز</option>
            `,
          )}
        </select>
      </span>
      نگه داشته می‌شوند
    `,
  )
  const choice = $<HTMLSelectElement>('select', place)!
  choice.onchange = async () => {
    const chosen = Number(choice.value)
    if (
      chosen < days &&
      !(await uiConfirm(`لاگ‌های قدیمی‌تر از ${faNum(chosen)} روز پاک می‌شوند. ادامه؟`, { ok: 'بله، کوتاه کن' }))
    ) {
      choice.value = String(days)
      return
    }
    choice.disabled = true
    try {
      await insist(() => api('/admin/activity/settings', { method: 'POST', body: { keep_days: chosen } }))
      toast('ذخیره شد ✅')
    } catch (failure) {
      choice.value = String(days)
      toast(whyFailed(failure))
      if (!outcomeOpen(failure)) return
    } finally {
      choice.disabled = false
    }
    again()
  }
}
