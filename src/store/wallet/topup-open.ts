import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { fmtToman, listTime } from '../../core/format'
import { html, type Markup } from '../../core/markup'
import { I, SET_IC } from '../../core/ui/icons'
import { closeSheet, sheet } from '../../core/ui/sheet'
import { followTopup } from './decided'
import { topupReceiptSheet } from './receipt'
import { closeTopup } from './topup-requests'
import { inCoins, type TopupRequest } from './wallet-records'

function wordsFor(request: TopupRequest): [text: Markup, next: string] {
  if (request.has_receipt) {
    return [
      html`
        بعد از تأییدِ مدیر، موجودی به کیف‌پولت اضافه می‌شود و می‌توانی دوباره شارژ کنی. اگر رسید را اشتباه فرستاده‌ای، رسیدِ
        درست را جایگزین کن.
      `,
      'جایگزینیِ رسید',
    ]
  }
  return inCoins(request)
    ? [
        html`
          برای هر کاربر فقط یک درخواستِ باز می‌ماند. اگر ارز را فرستاده‌ای، صبر کن تا خودکار تأیید شود؛ اگر منصرف شده‌ای،
          این درخواست را ببند.
        `,
        'ادامهٔ پرداخت',
      ]
    : [
        html`
          برای هر کاربر فقط یک درخواستِ باز می‌ماند. اگر واریز کرده‌ای، رسیدش را به
          <b>همین</b>
          درخواست اضافه کن؛ اگر منصرف شده‌ای یا مبلغ را اشتباه زده‌ای، ببندش و درخواستِ تازه بساز.
        `,
        'افزودنِ رسید به همین درخواست',
      ]
}

/** One request is open already: go on with it, or close it and begin anew with the Toman wanted. */
export function openTopupSheet(request: TopupRequest, missing?: number): void {
  const { id, amount, created_at } = request
  const hasReceipt = !!request.has_receipt
  const [text, next] = wordsFor(request)
  sheet(
    html`
      <div class="renew-head">
        <span class="empty-art">${hasReceipt ? SET_IC.receipt : I.wallet}</span>
        <h2>${hasReceipt ? 'رسیدت در حالِ بررسی است' : 'یک درخواستِ شارژِ باز داری'}</h2>
        <p>${fmtToman(amount)} · ${listTime(created_at)}</p>
      </div>
      <p class="sheet-lead">${text}</p>
      <div class="sheet-stack">
        <button class="button main wide" data-next>${next}</button>
        <button class="button bare wide" data-close>
          ${hasReceipt ? 'لغوِ این درخواست' : 'بستن و ساختِ درخواستِ تازه'}
        </button>
      </div>
    `,
    panel => {
      followTopup(request, panel)
      $('[data-next]', panel)!.onclick = () => void topupReceiptSheet(request)
      const close = $<HTMLButtonElement>('[data-close]', panel)!
      close.onclick = async () => {
        if (!(await closeTopup(id, hasReceipt, close)) || !panel.isConnected) return
        closeSheet()
        if (!hasReceipt) void app.topupStart(missing)
      }
    },
  )
}
