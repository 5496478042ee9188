import { $$ } from '../core/dom'
import { faNum } from '../core/format'
import { html } from '../core/markup'
import { api } from '../core/net/api'
import type { User } from '../core/state'
import { staying } from '../core/staying'
import { avatarHtml } from '../core/ui/avatar'
import { busyButton } from '../core/ui/busy'
import { closeSheet, sheet } from '../core/ui/sheet'
import { toast } from '../core/ui/toast'
import { orToast } from './told'

type Blocked = Pick<User, 'id' | 'display_name' | 'username' | 'avatar'>

/** The people whom somebody has blocked. */
export async function blocksSheet(): Promise<void> {
  const stays = staying('blocks')
  const answer = await orToast(api<{ blocks: Blocked[] }>('/blocks'))
  if (!answer || !stays()) return
  const { blocks } = answer
  sheet(
    html`
      <h2>کاربران مسدودشده (${faNum(blocks.length)})</h2>
      ${
        blocks.length === 0 &&
        html`
          <p class="muted">کسی را مسدود نکرده‌اید</p>
        `
      }
      <ul class="sheet-rows">
        ${blocks.map(
          ({ id, display_name, username, avatar }) => html`
            <li class="row">
              ${avatarHtml({ title: display_name, avatar })}
              <span class="row-body">
                <bdi class="row-title one-line">${display_name}</bdi>
                <span class="row-line ltr">@${username}</span>
              </span>
              <button class="button small" data-id="${id}">رفع مسدودی</button>
            </li>
          `,
        )}
      </ul>
    `,
    panel => {
      for (const button of $$<HTMLButtonElement>('[data-id]', panel))
        button.onclick = () =>
          busyButton(button, 'رفع مسدودی', async () => {
            if (!(await orToast(api(`/blocks/${button.dataset.id}`, { method: 'DELETE' })))) return
            if (panel.isConnected) closeSheet()
            toast('رفع مسدودی شد')
          })
    },
  )
}
