import { $ } from '../../core/dom'
import { html } from '../../core/markup'
import { api } from '../../core/net/api'
import { S } from '../../core/state'
import { admErr, admField, admName, admSave, admSheet } from '../kit'
import type { Person } from './records'

/** Only staff have a second step, and nobody ends their own this way. */
export const isColleague = ({ id, role }: Person): boolean => role === 'admin' && id !== S.me?.id

export function admResetPassSheet(user: Person): void {
  admSheet({
    title: `رمز تازه برای ${admName(user)}`,
    reopen: () => admResetPassSheet(user),
    body: html`
      <p class="adm-note">
        این کار فقط
        <b>ورود</b>
        را برایش باز می‌کند. پیام‌های قدیمی‌اش با رمزِ خودش قفل شده‌اند و با ریست باز نمی‌شوند — تو هم نمی‌توانی بازشان کنی.
        اگر کدِ بازیابی داشته باشد، خودش برشان می‌گرداند؛ اگر نه، از نوارِ «باز کردن» می‌تواند با کلیدِ تازه از نو شروع کند
        تا دست‌کم پیام‌های تازه را بخواند.
      </p>
      ${
        isColleague(user) &&
        html`
          <p class="adm-warn warn">
            اگر ورودِ دومرحله‌ای‌اش روشن باشد، با رمزِ تازه خاموش می‌شود: تا دوباره روشنش نکند، فقط با رمز وارد می‌شود.
          </p>
        `
      }
      <section class="card adm-form">
        ${admField('arPass', 'رمزِ جدید', '', { ltr: true, max: 128, ph: 'رمزِ جدید' })}
      </section>
    `,
    foot: html`
      <button type="button" class="button main adm-primary">ثبتِ رمز تازه</button>
    `,
    onMount: panel => {
      const save = $<HTMLButtonElement>('.adm-primary', panel)!
      save.onclick = () =>
        void admSave(
          save,
          () => {
            const password = $<HTMLInputElement>('#arPass', panel)!.value
            if (!password.trim()) throw admErr('رمز را بنویس')
            return api(`/admin/users/${user.id}/reset-password`, { method: 'POST', body: { password } })
          },
          { ok: 'رمز عوض شد ✅' },
        )
    },
  })
}
