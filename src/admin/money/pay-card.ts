// The card that customers pay to, the smallest top-up, and the sums that are ready to be tapped.
import { $ } from '../../core/dom'
import { faNum } from '../../core/format'
import { html } from '../../core/markup'
import { api } from '../../core/net/api'
import { uiConfirm } from '../../core/ui/questions'
import { admChips, admChipsVal, admDanger, admErr, admField, admLoad, admMoney, admMoneyVal, admSave, admSaveSettings, admSec, normDigits } from '../kit'
import { renewPayInfo } from './fresh-pay-info'

export interface PaySettings {
  card?: string
  card_name?: string
  min_topup?: number
  topup_presets?: number[]
}

const DIGITS = 16, LEAST = 1000, USUAL_LEAST = 10_000

const digitsOf = (text?: string): string => normDigits(text).replace(/\D/g, '')
const masked = (card: string): string => card ? `\u2066••••${faNum(card.slice(-4))}\u2069` : 'نداشت'

function sureOf(now: string, before: string): Promise<boolean> {
  return now
    ? uiConfirm(`کارت عوض شود؟:\n\nاز این لحظه همهٔ مشتری‌ها پول را به کارت ${masked(now)} واریز می‌کنند (قبلی: ${masked(before)}).`, { ok: 'بله، عوض شود', danger: false })
    : admDanger({ title: 'کارت برداشته شود؟', body: `مشتری‌ها دیگر شماره‌کارتی برای واریز نمی‌بینند (قبلی: ${masked(before)}).`, ok: 'بردار' })
}

export function adminPaySheet(): Promise<unknown> {
  return admLoad('کارت بانکی و حداقل شارژ', () => api<PaySettings>('/pay/info'), ({ card, card_name, min_topup, topup_presets }) => {
    const before = digitsOf(card)
    return {
      body: html`${admSec('کارت‌به‌کارت')}<section class="card adm-form">${
        admField('payCard', 'شمارهٔ کارت', faNum(before.replace(/(\d{4})(?=\d)/g, '$1 ')), { ltr: true, mode: 'numeric', attrs: html`data-card`, ph: '۶۰۳۷ ۰۰۰۰ ۰۰۰۰ ۰۰۰۰', hint: 'مشتری‌ها پول را به همین کارت واریز می‌کنند.' })}${
        admField('payName', 'نام صاحب کارت', card_name, { max: 80, ph: 'مثلاً: تاوو زورل' })}</section>
        ${admSec('شارژِ کیف‌پول')}<section class="card adm-form">${admMoney('payMin', Number(min_topup) || USUAL_LEAST, { label: 'کمترین مبلغِ شارژ' })}${
        admChips('payPresets', topup_presets, {
          money: true, label: 'دکمه‌های مبلغِ آماده', ph: 'مبلغ به تومان',
          hint: 'حداکثر ۸ مبلغ. مبلغِ کمتر از کمترین شارژ نشان داده نمی‌شود. مشتری هر دکمه را به تومان می‌بیند و معادلِ ریالی‌اش زیرش نوشته می‌شود.',
        })}</section>`,
      foot: html`<button type="button" class="button main adm-primary">ذخیره</button>`,
      onMount: panel => {
        const button = $<HTMLButtonElement>('.adm-primary', panel)!
        button.onclick = () => void admSave(button, async () => {
          const now = digitsOf($<HTMLInputElement>('#payCard', panel)!.value), least = admMoneyVal('payMin')
          if (now && now.length !== DIGITS) throw admErr('شمارهٔ کارت باید ۱۶ رقم باشد')
          if (least < LEAST) throw admErr('کمترین شارژ دست‌کم ۱٬۰۰۰ تومان است')
          if (now !== before && !await sureOf(now, before)) return false
          await admSaveSettings({
            payment_card: now, payment_card_name: $<HTMLInputElement>('#payName', panel)!.value.trim(), min_topup: String(least), topup_presets: admChipsVal('payPresets').join(','),
          })
          renewPayInfo()
          return true
        }, { ok: 'کارت و شارژ ذخیره شد ✅' })
      },
    }
  }, { reopen: adminPaySheet })
}
