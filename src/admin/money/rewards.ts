// Gifts of money: for signing up, and for bringing a friend.
import { $ } from '../../core/dom'
import { html } from '../../core/markup'
import { api } from '../../core/net/api'
import { admField, admLoad, admMoney, admMoneyVal, admSave, admSaveSettings } from '../kit'
import { renewPayInfo } from './fresh-pay-info'

export interface RewardSettings { signup_bonus?: number; referral_reward?: number; referral_msg?: string }

export function adminRewardSheet(): Promise<unknown> {
  return admLoad('پاداش ثبت‌نام و دعوت', () => api<RewardSettings>('/pay/info'), ({ signup_bonus, referral_reward, referral_msg }) => ({
    body: html`<section class="card adm-form">${
      admMoney('rwSignup', signup_bonus, { zero: true, label: '🎁 پاداشِ ثبت‌نام', hint: 'به‌محضِ ثبت‌نامِ هر کاربرِ جدید، این مبلغ به کیف‌پولش اضافه می‌شود. صفر = بدون پاداش.' })}${
      admMoney('rwInvite', referral_reward, { zero: true, label: '👥 پاداشِ دعوت', hint: 'وقتی دوستِ دعوت‌شده اولین خرید یا شارژش را انجام دهد، به دعوت‌کننده می‌رسد (جلوی اکانتِ فیک را می‌گیرد).' })}${
      admField('rwWords', '✉️ متنِ پیامِ دعوت (اختیاری)', referral_msg, {
        area: true, rows: 4, max: 2000, ph: 'خالی = متنِ پیش‌فرض', hintHtml: html`<span class="ltr">{link}</span> جای لینکِ دعوت می‌نشیند؛ اگر ننویسی‌اش، لینک آخرِ متن می‌آید.`,
      })}</section>`,
    foot: html`<button type="button" class="button main adm-primary">ذخیره</button>`,
    onMount: panel => {
      const button = $<HTMLButtonElement>('.adm-primary', panel)!
      button.onclick = () => void admSave(button, async () => {
        await admSaveSettings({
          signup_bonus: String(admMoneyVal('rwSignup')), referral_reward: String(admMoneyVal('rwInvite')), referral_msg: $<HTMLTextAreaElement>('#rwWords', panel)!.value,
        })
        renewPayInfo()
      }, { ok: 'پاداش و دعوت ذخیره شد ✅' })
    },
  }), { reopen: adminRewardSheet })
}
