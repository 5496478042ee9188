import type { Chat, Contact } from '../../chats/types'
import { $$ } from '../../core/dom'
import { html } from '../../core/markup'
import { api } from '../../core/net/api'
import type { User } from '../../core/state'
import { avatarHtml } from '../../core/ui/avatar'
import { guardTap } from '../../core/ui/guard'
import { closeSheet } from '../../core/ui/sheet'
import { toast } from '../../core/ui/toast'
import { askedSheet } from './asked-sheet'
import { readPageAgain } from './page-again'

type Person = Pick<User, 'id' | 'display_name' | 'avatar'>

/** Takes in somebody from the user's contacts, or one who was removed: nobody else can let them in again. */
export function addMemberFlow(
  chat: Chat,
  members: readonly Pick<User, 'id'>[],
  removed: readonly Person[] = [],
): Promise<void> {
  const inside = new Set(members.map(({ id }) => id))
  return askedSheet(
    'افزودن عضو',
    () => api<{ contacts: Contact[] }>('/contacts'),
    ({ contacts }) => {
      const known = new Map(
        [...removed, ...contacts.flatMap(({ user }): Person[] => (user ? [user] : []))].map(person => [
          person.id,
          person,
        ]),
      )
      const people = [...known.values()].filter(({ id }) => !inside.has(id))
      if (!people.length) {
        toast(contacts.length ? 'مخاطب عضو‌نشده‌ای ندارید' : 'هنوز مخاطبی نداری.')
        return undefined
      }
      return {
        body: html`
          <div class="sheet-rows">
            ${people.map(
              person => html`
                <button class="row" data-user="${person.id}">
                  ${avatarHtml({ title: person.display_name, avatar: person.avatar })}
                  <span class="row-body">
                    <span class="row-title one-line"><bdi>${person.display_name}</bdi></span>
                  </span>
                </button>
              `,
            )}
          </div>
        `,
        wire: place => {
          for (const row of $$<HTMLButtonElement>('[data-user]', place))
            row.onclick = () =>
              void guardTap(
                row,
                async () => {
                  await api(`/chats/${chat.id}/members`, {
                    method: 'POST',
                    body: { user_id: Number(row.dataset.user) },
                  })
                  if (row.isConnected) closeSheet()
                  toast('اضافه شد ✅')
                  readPageAgain(chat)
                },
                'اضافه نشد',
              )
        },
      }
    },
  )
}
