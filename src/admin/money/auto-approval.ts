// Receipts that nobody looks at in time are believed: when, and up to which sum.
import { $ } from '../../core/dom'
import { faNum, fmtToman } from '../../core/format'
import { html, type Markup } from '../../core/markup'
import { admDiff, admFold, admMoney, admMoneyVal, admNum, admNumVal, admSave, admSaveSettings, admSwitch, admSwOn, type ServerSettings } from '../kit'
import type { AutoApproval, TopupList } from './topup-records'

const USUAL_MINUTES = 15

export function autoApprovalOf({ on, min, max }: NonNullable<TopupList['autoapprove']> = {}): AutoApproval {
  return { on: !!on, min: Number(min) || USUAL_MINUTES, max: Number(max) || 0 }
}

const inWords = ({ on, min, max }: AutoApproval): string => on ? `روشن · ${faNum(min)} دقیقه${max > 0 ? ` · تا ${fmtToman(max)}` : ''}` : 'خاموش'

export function autoApprovalFold(auto: AutoApproval): Markup {
  return admFold('تأییدِ خودکارِ رسید', html`${
    admSwitch('aaOn', auto.on, { label: 'تأییدِ خودکار روشن باشد', sub: 'رسیدِ دارای عکس، اگر تا این زمان دستی بررسی نشود، خودکار تأیید و شارژ می‌شود.' })}
    <div class="adm-two">${admNum('aaMin', auto.min, { label: 'بعد از', unit: 'دقیقه' })}${admMoney('aaMax', auto.max, { label: 'سقفِ مبلغ', unlimitedLabel: 'بدون سقف' })}</div>
    <button type="button" class="button soft wide" data-save-auto>ذخیرهٔ تأییدِ خودکار</button><p class="adm-err" role="alert" hidden></p>`,
  { id: 'aaFold', state: inWords(auto), on: auto.on, errScope: true })
}

const settingsOf = ({ on, min, max }: AutoApproval): ServerSettings => ({ receipt_autoapprove: on ? '1' : '0', receipt_autoapprove_min: String(min), receipt_autoapprove_max: String(max) })

/** `auto` takes what was saved. */
export function wireAutoApproval(panel: HTMLElement, auto: AutoApproval): void {
  const button = $<HTMLButtonElement>('[data-save-auto]', panel)!, state = $('#aaFold > summary > span', panel)!
  button.onclick = () => void admSave(button, async () => {
    const now: AutoApproval = { on: admSwOn('aaOn'), min: Math.floor(admNumVal('aaMin') ?? 0) || USUAL_MINUTES, max: admMoneyVal('aaMax') }
    const changed = admDiff(settingsOf(auto), settingsOf(now))
    if (Object.keys(changed).length) await admSaveSettings(changed)
    Object.assign(auto, now)
    state.textContent = inWords(auto)
    state.classList.toggle('on', auto.on)
  }, { ok: 'تأییدِ خودکار ذخیره شد ✅', back: false })
}
