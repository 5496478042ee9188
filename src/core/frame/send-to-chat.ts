// The sheet that sends one thing, a story or an invoice for one, to a chat.
import type { SendOutcome } from '../../accounts/types'
import type { Chat } from '../../chats/types'
import { app } from '../app'
import { html } from '../markup'
import { S } from '../state'
import { avatarHtml } from '../ui/avatar'
import { closeSheet, sheet } from '../ui/sheet'
import { toast } from '../ui/toast'
import { enterChatArea } from './dock'

interface Sending {
  title: string
  /** What stands there for somebody without a chat. */
  none: string
  sent: string
  takes?: (chat: Chat) => boolean
  /** Nothing when it must not go; the user has been told why. */
  send: (chat: Chat, cid: string) => Promise<SendOutcome | null>
}

/** In a channel only its staff may write. */
const mayWrite = ({ type, my_role }: Chat): boolean =>
  type !== 'channel' || S.me?.role === 'admin' || my_role === 'owner' || my_role === 'admin'

export function sendToChatSheet({ title, none, sent, takes = () => true, send }: Sending): void {
  const chats = S.chats.filter(chat => mayWrite(chat) && takes(chat))
  // Sent again after a lost answer, it is the same message.
  const cids = new Map(chats.map(({ id }) => [id, app.newCid()]))
  let sending = false
  sheet(
    html`
      <h2>${title}</h2>
      <div class="sheet-rows">
        ${chats.map(
          chat => html`
            <button class="row" data-to="${chat.id}">
              ${avatarHtml(chat)}
              <span class="row-body">
                <span class="row-title one-line">
                  ${app.chatIcon(chat)}
                  <bdi>${chat.title || 'گفتگو'}</bdi>
                </span>
              </span>
            </button>
          `,
        )}
        ${
          !chats.length &&
          html`
            <p class="empty">${none}</p>
          `
        }
      </div>
    `,
    panel => {
      panel.onclick = async ({ target }) => {
        const row = (target as Element).closest<HTMLElement>('[data-to]')
        const chat = chats.find(({ id }) => id === Number(row?.dataset.to))
        if (!row || !chat || sending) return
        sending = true
        row.setAttribute('aria-busy', 'true')
        const outcome = await send(chat, cids.get(chat.id)!).finally(() => {
          sending = false
          row.removeAttribute('aria-busy')
        })
        if (!outcome) return
        if (!outcome.ok) return toast(outcome.error ?? 'ارسال نشد — اتصال را بررسی کن و دوباره بزن')
        toast(sent)
        // Whoever has left meanwhile isn't led away.
        if (!panel.isConnected) return
        closeSheet()
        if (S.activeChat?.id === chat.id) return
        enterChatArea()
        void app.openChat(chat.id)
      }
    },
  )
}
