// Passes a story on to a chat.
import type { Story } from '../types'
import type { SealedText } from '../../accounts/sealing/seal'
import type { SendOutcome } from '../../accounts/types'
import type { Chat } from '../../chats/types'
import { join } from '../steps'
import { app } from '../../core/app'
import { enterChatArea } from '../../core/frame/dock'
import { html } from '../../core/markup'
import { S } from '../../core/state'
import { avatarHtml } from '../../core/ui/avatar'
import { closeSheet, sheet } from '../../core/ui/sheet'
import { toast } from '../../core/ui/toast'

/** In a channel only its staff may write. A picture or a video goes as the open file that it is, which a secret chat never takes. */
function takes(chat: Chat, { type }: Story): boolean {
  if (chat.type === 'channel') return S.me?.role === 'admin' || chat.my_role === 'owner' || chat.my_role === 'admin'
  return type === 'text' || !app.isSecretChat(chat)
}

function shareStoryPicker(story: Story): void {
  const chats = S.chats.filter(chat => takes(chat, story))
  // Sent again after a lost answer, it is the same message.
  const cids = new Map(chats.map(({ id }) => [id, app.newCid()]))
  let sending = false
  sheet(
    html`
      <h2>هم‌رسانی استوری به…</h2>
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
                <p class="story-none">گفتگویی نداری</p>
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
        const outcome = await send(chat, story, cids.get(chat.id)!).finally(() => {
          sending = false
          row.removeAttribute('aria-busy')
        })
        if (!outcome) return
        if (!outcome.ok) return toast(outcome.error ?? 'ارسال نشد — اتصال را بررسی کن و دوباره بزن')
        toast('هم‌رسانی شد ✅')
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

/** Nothing when it must not go; the user has been told why. */
async function send(chat: Chat, { type, caption, file_path }: Story, cid: string): Promise<SendOutcome | null> {
  const content: SealedText | null = type === 'text' ? await app.e2eeSeal(chat, caption) : { text: caption }
  return content && app.emitSend({ chat_id: chat.id, type, ...content, ...(type !== 'text' && { file_path }), cid })
}

join({ shareStoryPicker })
