import type { Chat } from './types'
import { beginChat } from './refresh'
import { isSecretChat } from './chat'
import { stillHere } from './still-here'
import { app } from '../core/app'
import { api } from '../core/net/api'
import { beginOpening } from '../core/opening'
import { S } from '../core/state'

/**
 * The ordinary chat with somebody, or one's own notes; the first time the server makes it. It is the one that was asked for,
 * whatever the answer calls it.
 */
export async function privateChat(userId: number): Promise<Chat> {
  const { chat } = await api<{ chat: Chat }>('/chats/private', { method: 'POST', body: { user_id: userId } })
  if (app.isSecret(chat.id)) throw new Error('Another chat was asked for')
  Object.assign(chat, userId === S.me?.id ? { type: 'saved' } : { type: 'private', peer_id: userId })
  beginChat(chat)
  return chat
}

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
  const { id } = await privateChat(userId)
  if (opening.over || !here()) return
  found?.()
  void app.openChat(id)
}
