// What is true of a chat, and its sign.
import type { Chat } from './types'
import { lastSeenText } from '../core/format'
import { html, NOTHING, type Markup } from '../core/markup'
import { S, type User } from '../core/state'
import { I, SET_IC } from '../core/ui/icons'

/** The server's flag counts too: the device's list of secret chats may not have loaded yet. */
export function isSecretChat(chat: Pick<Chat, 'id' | 'secret'>): boolean {
  return !!chat.secret || !!S.secret?.has(chat.id)
}

export function isChatMuted(chatId: number): boolean {
  return !!S.chats.find(chat => chat.id === chatId)?.muted
}

/** The small sign before a chat's name. A secret chat has the name and picture of the ordinary one with the same person. */
export function chatIcon(chat: Pick<Chat, 'id' | 'type' | 'secret'>): Markup {
  if (chat.id === S.officialId) return SET_IC.mega
  if (isSecretChat(chat)) return I.lock
  return { channel: SET_IC.mega, group: I.users, saved: SET_IC.starf, private: NOTHING }[chat.type] ?? NOTHING
}

/** "Online", or when somebody was last seen. */
export function userStatusText({
  id,
  last_seen,
  last_seen_hidden,
}: Pick<User, 'id' | 'last_seen' | 'last_seen_hidden'>): Markup {
  if (S.onlineSet.has(id))
    return html`
      <span style="color: var(--accent-text)">آنلاین</span>
    `
  return html`
    ${last_seen_hidden ? 'آخرین بازدید مخفی' : lastSeenText(last_seen)}
  `
}
