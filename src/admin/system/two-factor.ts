// The second step of the staff's own sign-in.
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { attributes, html } from '../../core/markup'
import { api } from '../../core/net/api'
import { renderQR } from '../../core/ui/qr'
import { admCopyBtn, admDanger, admErr, admField, admLoad, admSave, normDigits } from '../kit'

interface Setup {
  secret: string
  uri: string
}

function code(): string {
  const digits = normDigits($<HTMLInputElement>('#faCode')!.value).replace(/\D/g, '')
  if (digits.length !== 6) throw admErr('کدِ ۶ رقمی را بنویس')
  return digits
}
// Room for the blank that apps show in the middle.
const field = admField('faCode', 'کدِ ۶ رقمیِ برنامه', '', {
  ltr: true,
  max: 8,
  mode: 'numeric',
  ph: '------',
  attrs: attributes`autocomplete="one-time-code"`,
})

export function admin2FASheet(): Promise<unknown> {
  let made: Setup | undefined
  // Read again, the sheet keeps the key that it has shown: an authenticator app may have taken it already.
  const read = async (): Promise<Setup | undefined> =>
    (await api<{ enabled: boolean }>('/admin/2fa/status')).enabled
      ? undefined
      : (made ??= await api<Setup>('/admin/2fa/setup', { method: 'POST' }))
  return admLoad(
    'ورود دومرحله‌ای',
    read,
    setup => ({
      body: setup
        ? html`
            <p class="adm-note">
              این QR را در برنامهٔ تأیید (مثل Google Authenticator یا Aegis) اسکن کن، یا کلید را دستی وارد کن. بعد کدِ ۶
              رقمی را بنویس.
            </p>
            <section class="card adm-form">
              <div data-qr></div>
              <dl class="adm-kv">
                <div>
                  <dt>کلیدِ دستی</dt>
                  <dd>
                    <span class="ltr adm-key">${setup.secret}</span>
                    ${admCopyBtn(setup.secret)}
                  </dd>
                </div>
              </dl>
              ${field}
            </section>
          `
        : html`
            <p class="adm-note">
              ورودِ دومرحله‌ای روی حسابت
              <b class="good">روشن</b>
              است. برای خاموش کردن، کدِ فعلیِ برنامهٔ تأیید را بنویس.
            </p>
            <section class="card">${field}</section>
          `,
      foot: setup
        ? html`
            <button type="button" class="button main adm-primary">روشن کردن</button>
          `
        : html`
            <button type="button" class="button danger adm-primary">خاموش کردنِ ورود دومرحله‌ای</button>
          `,
      onMount: panel => {
        if (setup) renderQR($('[data-qr]', panel), setup.uri, 200)
        const button = $<HTMLButtonElement>('.adm-primary', panel)!
        button.onclick = () =>
          void admSave(
            button,
            async () => {
              const body = { code: code() }
              if (
                !setup &&
                !(await admDanger({
                  title: 'ورود دومرحله‌ای خاموش شود؟',
                  body: 'از این به بعد ورود به حسابِ مدیر فقط با رمز است.',
                  ok: 'خاموش کن',
                }))
              )
                return false
              await app.asOwner(proof =>
                api(`/admin/2fa/${setup ? 'enable' : 'disable'}`, { method: 'POST', body: { ...body, ...proof } }),
              )
              return true
            },
            { ok: setup ? 'ورودِ دومرحله‌ای روشن شد 🔐' : 'ورودِ دومرحله‌ای خاموش شد' },
          )
      },
    }),
    { reopen: admin2FASheet },
  )
}
