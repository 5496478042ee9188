// Who is connected right now.
import { faNum } from '../../core/format'
import { html } from '../../core/markup'
import { api } from '../../core/net/api'
import { avatarHtml } from '../../core/ui/avatar'
import { admLoad, admSec, admUserLink } from '../kit'

interface Answer {
  online: { id: number; username: string; display_name: string; avatar: string; role: string }[]
  count?: number
}

export function adminOnlineSheet(): unknown {
  return admLoad(
    'کاربران آنلاین',
    () => api<Answer>('/admin/online'),
    ({ online, count }) => ({
      guard: false,
      body: online.length
        ? html`
            ${admSec(`${faNum(count || online.length)} نفر آنلاین`, 'بزن تا پرونده‌اش باز شود.')}
            <div class="rows">
              ${online.map(
                user => html`
                  <div class="row">
                    ${avatarHtml({ title: user.display_name, avatar: user.avatar }, true)}
                    <span class="row-body">${admUserLink(user)}</span>
                    ${
                      user.role === 'admin' &&
                      html`
                        <span class="tag violet">مدیر</span>
                      `
                    }
                  </div>
                `,
              )}
            </div>
          `
        : html`
            <p class="adm-none">الان کسی آنلاین نیست</p>
          `,
    }),
  )
}
