// How long the log is kept.
import { $ } from '../../core/dom'
import { faNum } from '../../core/format'
import { fill, html } from '../../core/markup'
import { api } from '../../core/net/api'
import { icon } from '../../core/ui/icons'
import { uiConfirm } from '../../core/ui/questions'
import { toast } from '../../core/ui/toast'
import { whyFailed } from '../kit'

const PERIODS = [30, 90, 180, 365, 730]

/** Drawn once a sheet; `shorter` is called when entries have gone. */
export function retention(place: HTMLElement, days: number, shorter: () => void): void {
  if (!place.hidden) return
  place.hidden = false
  const periods = [...new Set([...PERIODS, days])].sort((one, other) => one - other)
  fill(place, html`لاگ‌ها<span class="field-box"><select aria-label="مدتِ نگهداری">${periods.map(period =>
    html`<option value="${period}"${period === days && html` selected`}>${faNum(period)} روز</option>`)}</select>${icon('chevron-down')}</span>نگه داشته می‌شوند`)
  const choice = $<HTMLSelectElement>('select', place)!
  choice.onchange = async () => {
    const chosen = Number(choice.value), before = days
    if (chosen < before && !await uiConfirm(`لاگ‌های قدیمی‌تر از ${faNum(chosen)} روز پاک می‌شوند. ادامه؟`, { ok: 'بله، کوتاه کن' })) {
      choice.value = String(before)
      return
    }
    choice.disabled = true
    try {
      await api('/admin/activity/settings', { method: 'POST', body: { keep_days: chosen } })
      days = chosen
      toast('ذخیره شد ✅')
      if (chosen < before) shorter()
    } catch (failure) {
      choice.value = String(before)
      toast(whyFailed(failure))
    } finally { choice.disabled = false }
  }
}
