// Passes on somebody's account, never their number.
import type { Chat, Contact } from '../../chats/types'
import { app } from '../../core/app'
import { html } from '../../core/markup'
import { cachedGet } from '../../core/net/copies'
import { S } from '../../core/state'
import { staying } from '../../core/staying'
import { avatarHtml } from '../../core/ui/avatar'
import { guard } from '../../core/ui/guard'
import { closeSheet, sheet } from '../../core/ui/sheet'
import { toast } from '../../core/ui/toast'

const PATIENCE_MS = 2000

export async function sendContactCard(chat: Chat): Promise<void> {
  const stays = staying('contact card')
  await guard(async () => {
    const asked = cachedGet<{ contacts?: Contact[] }>('/contacts').then(({ d }) => d.contacts ?? [])
    // In a shutdown nobody waits for an answer about people who are known here.
    const known = new Promise<Contact[]>(resolve => {
      if (S.contacts?.length) setTimeout(resolve, PATIENCE_MS, S.contacts)
    })
    const contacts = await Promise.race([asked, known])
    if (stays() && S.activeChat?.id === chat.id) choose(chat, contacts)
  })
}

function choose(chat: Chat, contacts: Contact[]): void {
  const people = contacts.flatMap(({ name, user }) => (user ? [{ ...user, name: name || user.display_name }] : []))
  if (!people.length) return toast('هیچ‌کدام از مخاطبینت هنوز در Vesk نیست')
  sheet(
    html`
      <h2>اشتراک مخاطب</h2>
      <div class="sheet-rows">
        ${people.map(
          ({ name, username, avatar }, at) => html`
            <button class="row" data-at="${at}">
              ${avatarHtml({ title: name, avatar })}
              <span class="row-body">
                <bdi class="row-title one-line">${name}</bdi>
                <span class="row-line"><span class="ltr">@${username}</span></span>
              </span>
            </button>
          `,
        )}
      </div>
    `,
    panel => {
      panel.onclick = ({ target }) => {
        const at = (target as Element).closest<HTMLElement>('[data-at]')?.dataset.at
        if (!at) return
        const { name, id, username } = people[Number(at)]!
        closeSheet()
        void app.e2eeSendTyped(chat, 'contact', JSON.stringify({ name, user_id: id, username }))
      }
    },
  )
}
