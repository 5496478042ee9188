import type { Chat } from './types'
import { listChat, refreshChats } from './refresh'
import { isSecretChat } from './chat'
import { stillHere } from './still-here'
import { app } from '../core/app'
import { api } from '../core/net/api'
import { beginOpening } from '../core/opening'
import { S } from '../core/state'

/** Opens the private chat with somebody; the first time the server makes it. `found` runs once there is one. */
export async function openPersonChat(userId: number, found?: () => void): Promise<void> {
  // Of several people tapped on a slow line the last one counts.
  const opening = beginOpening('person chat')
  // Without a network too, a chat that is known opens.
  const known = S.chats.find(one => one.type === 'private' && one.peer_id === userId && !isSecretChat(one))
  if (known) {
    found?.()
    return void app.openChat(known.id)
  }
  const here = stillHere()
  const { chat } = await api<{ chat: Chat }>('/chats/private', { method: 'POST', body: { user_id: userId } })
  const wanted = !opening.over && here()
  if (wanted) found?.()
  // Its row is enough to open it: on a dying line the whole list may take long.
  listChat(chat)
  void refreshChats()
  if (wanted) void app.openChat(chat.id)
}
