import type { Chat } from '../../chats/types'
import { IS_EN } from '../../core/build'
import { faMoney } from '../../core/format'
import { html } from '../../core/markup'
import { api } from '../../core/net/api'
import { avatarHtml } from '../../core/ui/avatar'
import { askedSheet } from './asked-sheet'

interface Stats {
  members: number
  joined_7d: number
  messages_7d: number
  pending_requests: number
  top_senders: { display_name: string; n: number }[]
}

const FIGURES = [
  ['members', IS_EN ? 'Members' : 'عضو'],
  ['joined_7d', 'عضو جدید (۷ روز)'],
  ['messages_7d', 'پیام (۷ روز)'],
  ['pending_requests', 'درخواست در انتظار'],
] as const

export function statsFlow({ id, title }: Chat): Promise<void> {
  return askedSheet(
    html`
      آمار
      <bdi>${title}</bdi>
    `,
    () => api<Stats>(`/chats/${id}/stats`),
    stats => ({
      body: html`
        <dl class="figures">
          ${FIGURES.map(
            ([figure, label]) => html`
              <div>
                <dt>${label}</dt>
                <dd>${faMoney(stats[figure])}</dd>
              </div>
            `,
          )}
        </dl>
        ${
          stats.top_senders.length > 0 &&
          html`
            <h3 class="sheet-part">فعال‌ترین اعضا (۷ روز)</h3>
            <ol class="most-active">
              ${stats.top_senders.map(
                ({ display_name, n }) => html`
                  <li>
                    ${avatarHtml({ title: display_name })}
                    <span class="one-line"><bdi>${display_name}</bdi></span>
                    <span>${faMoney(n)} پیام</span>
                  </li>
                `,
              )}
            </ol>
          `
        }
      `,
    }),
  )
}
