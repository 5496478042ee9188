import { $ } from '../../core/dom'
import { attributes, html } from '../../core/markup'
import { api } from '../../core/net/api'
import { DEFAULT_TERMS } from '../../core/words/terms'
import { admField, settingsSheet } from '../kit'

/** What people agree to when they register; the text is kept as it is typed. */
export function adminTermsSheet(): Promise<unknown> {
  return settingsSheet({
    title: 'قوانین و حریم',
    ok: 'قوانین ذخیره شد ✅',
    read: () => api<{ terms?: string }>('/shop/info'),
    draw: ({ terms }) => html`
      <p class="adm-note">
        همان متنی که کاربر هنگامِ ثبت‌نام می‌بیند. «**ضخیم**» و «# عنوان» پشتیبانی می‌شود. خالی کنی، متنِ پیش‌فرض برمی‌گردد.
      </p>
      <section class="card">
        ${admField('tmText', '', terms || DEFAULT_TERMS, { area: true, rows: 14, max: 8000, attrs: attributes`aria-label="قوانین"` })}
      </section>
    `,
    values: () => ({ terms_text: $<HTMLTextAreaElement>('#tmText')!.value }),
    stored: ({ terms }) => ({ terms_text: terms || DEFAULT_TERMS }),
  })
}
