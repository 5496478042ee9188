// What a dollar is worth, and the addresses to which customers send coins.
import { $ } from '../../core/dom'
import { fmtToman } from '../../core/format'
import { html, type Markup } from '../../core/markup'
import { api } from '../../core/net/api'
import { SET_IC } from '../../core/ui/icons'
import { uiConfirm } from '../../core/ui/questions'
import { admB, admField, admFold, admLoad, admMoney, admMoneyVal, admSave, admSaveSettings, admSec, admSeg, admSegVal, admSwitch } from '../kit'
import { renewPayInfo } from './fresh-pay-info'

interface CoinWallet { cur: string; net: string; address: string; enabled: number }
export interface CoinSettings {
  usd_rate_mode?: string
  usd_toman_manual?: number
  usd_toman_auto?: number
  /** The rate in effect. */
  usd_toman?: number
  /** In dollars. */
  prices?: Partial<Record<string, number>>
  crypto_autodetect?: boolean
  crypto_wallets?: CoinWallet[]
}

const COINS = [['USDT', 'BEP20', 'آدرس USDT (شبکهٔ BEP20)'], ['BNB', 'BEP20', 'آدرس BNB (شبکهٔ BEP20)'], ['TON', 'TON', 'آدرس TON']] as const
type Addresses = Record<string, string>

/** Addresses run left to right inside a Persian sentence. */
const short = (address: string): string => address ? `\u2066…${address.slice(-6)}\u2069` : 'خالی (غیرفعال)'

/** True when nothing has changed, or the person knows what does. */
async function sureOf(now: Addresses, before: Addresses): Promise<boolean> {
  const changed = COINS.map(([cur]) => cur).filter(cur => now[cur] !== before[cur]), coins = changed.join(' و ')
  if (!changed.length) return true
  const lines = changed.map(cur => `${cur}: ${short(now[cur]!)}${before[cur] ? ` — قبلی ${short(before[cur])}` : ''}`)
  return uiConfirm(`آدرس ${coins} عوض شود؟:\n\nاز این لحظه پرداخت‌های ${coins} مشتری‌ها به آدرسِ جدید می‌رود.\n${lines.join('\n')}`, { ok: 'بله، عوض شود', danger: false })
}

function rateHtml({ usd_rate_mode, usd_toman_manual, usd_toman_auto, usd_toman }: CoinSettings): Markup {
  return html`${admSec('نرخِ دلار به تومان')}<section class="card adm-form">${admSeg('cuMode', [['manual', 'دستی'], ['auto', 'نرخ خودکار بازار']], usd_rate_mode === 'auto' ? 'auto' : 'manual')}${
    admMoney('cuRate', usd_toman_manual, { label: 'نرخِ دستی (هر دلار)' })}
    <p class="adm-hint2">نرخ خودکار بازار: <bdi>${usd_toman_auto ? fmtToman(usd_toman_auto) : 'الان در دسترس نیست'}</bdi> · نرخی که الان حساب می‌شود: <b>${usd_toman ? fmtToman(usd_toman) : '—'}</b></p>${
    !usd_toman && html`<div class="adm-warn warn">${SET_IC.warn}<span>نرخِ دلار تعیین نشده — تا نرخی ننویسی (یا نرخ خودکار پیدا نشود)، پرداخت با رمزارز درست حساب نمی‌شود.</span></div>`}</section>`
}

export function adminCryptoSheet(): Promise<unknown> {
  return admLoad('دلار و رمزارز', () => api<CoinSettings>('/pay/info'), info => {
    const before: Addresses = Object.fromEntries(COINS.map(([cur]) => [cur, info.crypto_wallets?.find(wallet => wallet.cur === cur)?.address ?? '']))
    const prices = COINS.map(([cur]) => `${cur} ≈ $${info.prices?.[cur] ?? '—'}`).join(' · ')
    return {
      body: html`${rateHtml(info)}<div class="adm-sec"><h3>آدرس‌های رمزارز</h3><p>قیمت‌ها: <span class="ltr">${prices}</span></p></div>
        <section class="card adm-form">${admSwitch('cuDetect', info.crypto_autodetect !== false, { label: 'تشخیص خودکار پرداخت', sub: 'واریزِ رمزارز خودش پیدا و کیف‌پول شارژ می‌شود' })}${
          COINS.map(([cur, , label]) => admField(`cu${cur}`, label, before[cur], { ltr: true, max: 200, ph: 'خالی = غیرفعال' }))}</section>${
        admFold('پیشرفته', admField('cuKey', 'کلید بررسی خودکار BNB (اختیاری)', '', { ltr: true, max: 200, ph: 'فقط اگر عوضش می‌کنی بنویس', hint: 'کلیدِ BscScan — برای پیدا کردنِ خودکارِ واریزهای BNB.' }))}`,
      foot: html`<button type="button" class="button main adm-primary">ذخیره</button>`,
      onMount: panel => {
        const button = $<HTMLButtonElement>('.adm-primary', panel)!, typed = (id: string): string => $<HTMLInputElement>(`#${id}`, panel)!.value.trim()
        button.onclick = () => void admSave(button, async () => {
          const now: Addresses = Object.fromEntries(COINS.map(([cur]) => [cur, typed(`cu${cur}`)])), key = typed('cuKey')
          if (!await sureOf(now, before)) return false
          const wallets = COINS.filter(([cur]) => now[cur]).map(([cur, net]): CoinWallet => ({ cur, net, address: now[cur]!, enabled: 1 }))
          await admSaveSettings({
            usd_toman: String(admMoneyVal('cuRate')), usd_rate_mode: admSegVal('cuMode'), crypto_autodetect: admB('cuDetect'), crypto_wallets: JSON.stringify(wallets), ...key && { bscscan_key: key },
          })
          renewPayInfo()
          return true
        }, { ok: 'دلار و رمزارز ذخیره شد ✅' })
      },
    }
  }, { reopen: adminCryptoSheet })
}
