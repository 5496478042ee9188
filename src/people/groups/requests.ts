import type { Chat } from '../../chats/types'
import { faNum } from '../../core/format'
import { html } from '../../core/markup'
import { api } from '../../core/net/api'
import { unlessDone } from '../../core/net/unless-done'
import type { User } from '../../core/state'
import { avatarHtml } from '../../core/ui/avatar'
import { guardTap } from '../../core/ui/guard'
import { closeSheet } from '../../core/ui/sheet'
import { toast } from '../../core/ui/toast'
import { askedSheet } from './asked-sheet'
import { readPageAgain } from './page-again'

type Asking = Pick<User, 'id' | 'display_name' | 'username' | 'avatar'>

/** Who waits to be let in. */
export function requestsFlow(chat: Chat): Promise<void> {
  const { id } = chat
  return askedSheet(
    'درخواست‌های عضویت',
    () => api<{ requests: Asking[] }>(`/chats/${id}/requests`),
    ({ requests }) => ({
      title: `درخواست‌های عضویت (${faNum(requests.length)})`,
      body: requests.length
        ? html`
            <div class="sheet-rows asks">
              ${requests.map(
                person => html`
                  <div class="row" data-user="${person.id}">
                    ${avatarHtml({ title: person.display_name, avatar: person.avatar })}
                    <span class="row-body">
                      <span class="row-title"><bdi>${person.display_name}</bdi></span>
                      <span class="row-line ltr">@${person.username}</span>
                      <span class="buttons">
                        <button class="button small soft" data-approve>پذیرش</button>
                        <button class="button small away">رد</button>
                      </span>
                    </span>
                  </div>
                `,
              )}
            </div>
          `
        : html`
            <p class="sheet-none">درخواستی وجود ندارد</p>
          `,
      wire: place => {
        place.onclick = ({ target }) => {
          const button = (target as Element).closest<HTMLButtonElement>('.button')
          const approve = !!button && 'approve' in button.dataset
          if (button)
            void guardTap(
              button,
              async () => {
                const user = Number(button.closest<HTMLElement>('.row')!.dataset.user)
                await unlessDone(
                  api(`/chats/${id}/requests/${user}`, { method: 'POST', body: { approve } }),
                  async () => {
                    const { members } = await api<{ members: User[] }>(`/chats/${id}`)
                    const left = await api<{ requests: Asking[] }>(`/chats/${id}/requests`)
                    return (
                      !left.requests.some(one => one.id === user) && members.some(one => one.id === user) === approve
                    )
                  },
                )
                if (button.isConnected) closeSheet()
                toast(approve ? 'پذیرفته شد ✅' : 'رد شد')
                readPageAgain(chat)
              },
              'انجام نشد',
            )
        }
      },
    }),
  )
}
