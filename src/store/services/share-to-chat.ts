// Hands a text of the shop, an invoice for one, to a chat.
import { app } from '../../core/app'
import type { Chat } from '../../chats/types'
import { enterChatArea } from '../../core/frame/dock'
import { html } from '../../core/markup'
import { S } from '../../core/state'
import { avatarHtml } from '../../core/ui/avatar'
import { closeSheet, sheet } from '../../core/ui/sheet'
import { toast } from '../../core/ui/toast'

const AREA_MS = 100

/** In a channel only its staff may write. */
function mayWrite({ type, my_role }: Chat): boolean {
  return type !== 'channel' || S.me?.role === 'admin' || my_role === 'owner' || my_role === 'admin'
}

export function shareToChatPicker(text: string): void {
  const chats = S.chats.filter(mayWrite)
  sheet(
    html`
      <h2>ارسال در چت به…</h2>
      <div class="sheet-rows">
        ${
          chats.length
            ? chats.map(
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
              )
            : html`
                <p class="sheet-none">گفتگویی ندارید</p>
              `
        }
      </div>
    `,
    panel => {
      // A repeated tap is the same message.
      const cids = new Map<number, string>()
      let sending = false
      panel.onclick = async ({ target }) => {
        const row = (target as Element).closest<HTMLButtonElement>('[data-to]')
        const chat = row && chats.find(({ id }) => id === Number(row.dataset.to))
        if (!chat || sending) return
        sending = true
        row.setAttribute('aria-busy', 'true')
        const cid = cids.get(chat.id) ?? app.newCid()
        cids.set(chat.id, cid)
        const sent = await send(chat, text, cid).finally(() => {
          sending = false
          row.removeAttribute('aria-busy')
        })
        if (!sent) return
        toast('ارسال شد ✅')
        // Whoever left meanwhile isn't led away.
        if (!panel.isConnected) return
        closeSheet()
        if (S.activeChat?.id === chat.id) return
        enterChatArea()
        setTimeout(() => void app.openChat(chat.id), AREA_MS)
      }
    },
  )
}

async function send(chat: Chat, text: string, cid: string): Promise<boolean> {
  const sealed = await app.e2eeSeal(chat, text)
  // Why not, the user has been told.
  if (!sealed) return false
  const outcome = await app.emitSend({ chat_id: chat.id, type: 'text', ...sealed, cid })
  if (outcome.ok) return true
  toast(outcome.error ? app.sendErrText(outcome.error) : 'ارسال نشد — اتصال را بررسی کن و دوباره بزن')
  return false
}
