import type { Chat } from '../chats/types'
import { api } from '../core/net/api'
import { guard } from '../core/ui/guard'

/** Settings and words that a row of the list doesn't tell: what isn't known can't be edited. False when they can't be had; that has been said. */
export async function haveWhole(chat: Chat): Promise<boolean> {
  if (chat.join_mode) return true
  const { id, type } = chat
  return guard(async () => {
    Object.assign(chat, (await api<{ chat: Chat }>(`/chats/${id}`)).chat, { id, type })
  })
}
