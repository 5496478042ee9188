// Without any code: staff decide, and this phone waits for their answer.
import { $ } from '../../core/dom'
import { Explained } from '../../core/failures'
import { html } from '../../core/markup'
import { busyButton } from '../../core/ui/busy'
import { I, icon } from '../../core/ui/icons'
import { toast } from '../../core/ui/toast'
import { cleanUsername } from '../sign-in/login-proof'
import { usernameField } from './code-way'
import { askForHelp, helpAsked, pwHelpCheck, type HelpState } from './help-request'
import type { HelpTicket } from './help-ticket'
import type { Way } from './recovery-screen'

const LOOK_EVERY_MS = 20_000

export function helpWay(): Way {
  /** Asked again, or for another account: until that is sent, the earlier request goes on waiting. */
  let again = false
  const waiting = (): HelpTicket | null => (again ? null : helpAsked())

  return {
    tab: 'رمزم یادم نیست',
    button: () => (waiting() ? '' : 'ارسالِ درخواست'),
    fields: name => html`
      <div class="rc-waiting" data-waiting>
        <span class="empty-art" aria-hidden="true">⏳</span>
        <p>
          درخواستت برای
          <bdi class="ltr" data-whose></bdi>
          به دستمان رسید
        </p>
        <ol class="gate-steps">
          <li>
            <span class="gate-step-number gone">${I.check}</span>
            درخواست فرستاده شد
          </li>
          <li aria-current="step">
            <span class="gate-step-number">۲</span>
            پشتیبانی بررسی می‌کند
          </li>
          <li>
            <span class="gate-step-number">۳</span>
            همین‌جا رمزِ تازه‌ات را می‌سازی
          </li>
        </ol>
        <p class="field-hint">
          می‌توانی اپ را ببندی — وقتی تأیید شد، اعلان می‌گیری و با باز کردنِ اپ، مستقیم به ساختنِ رمزِ تازه می‌روی.
        </p>
        <button type="button" class="button main wide" data-look>الان بررسی کن</button>
        <button type="button" class="button bare wide" data-anew>درخواستِ دوباره / حسابِ دیگر</button>
      </div>
      <div data-asking>
        <p class="rc-lead">
          نام کاربری و شماره‌ات را بفرست. بعد از تأییدِ مدیر، روی همین گوشی خودکار به صفحهٔ انتخابِ رمزِ تازه می‌روی — لازم
          نیست چیزی را دستی وارد کنی.
        </p>
        ${usernameField('rh_user', name)}
        <label class="field">
          <span class="field-label">شماره موبایلی که با آن ثبت‌نام کردی</span>
          <span class="field-box">
            ${icon('smartphone')}
            <input id="rh_phone" class="ltr" type="tel" inputmode="tel" autocomplete="tel" placeholder="09123456789" />
          </span>
        </label>
        <label class="field">
          <span class="field-label">توضیح (اختیاری) — مثلاً آخرین مبلغی که پرداخت کردی</span>
          <span class="field-box">
            <textarea id="rh_note" rows="2" maxlength="1000" dir="auto" placeholder=" "></textarea>
          </span>
        </label>
      </div>
    `,
    draw: pane => {
      const pending = waiting()
      $('[data-waiting]', pane)!.hidden = !pending
      $('[data-asking]', pane)!.hidden = !!pending
      if (pending) $('[data-whose]', pane)!.textContent = `@${pending.username}`
    },
    wire: ({ pane }, redraw) => {
      const look = async (): Promise<HelpState> => {
        const state = await pwHelpCheck()
        redraw()
        return state
      }
      const button = $<HTMLButtonElement>('[data-look]', pane)!
      button.onclick = () =>
        busyButton(button, 'الان بررسی کن', async () => {
          const state = await look()
          if (state === 'open' || state === 'unknown') toast('هنوز تأیید نشده — کمی بعد دوباره')
          if (state === 'offline') toast('به سرور نرسیدیم — اینترنت را چک کن و دوباره بزن')
        })
      $('[data-anew]', pane)!.onclick = () => {
        again = true
        redraw()
      }
      const looking = setInterval(() => {
        if (pane.isConnected) void look()
        else clearInterval(looking)
      }, LOOK_EVERY_MS)
    },
    send: async ({ value }) => {
      const [username, phone] = [cleanUsername(value('rh_user')), value('rh_phone').trim()]
      if (!username || !phone) throw new Explained('نام کاربری و شماره را وارد کن')
      await askForHelp(username, phone, value('rh_note').trim())
      again = false
      toast('درخواستت ثبت شد ✅ — بعد از تأیید، همین‌جا خودکار ادامه می‌دهی')
    },
  }
}
