import type { Chat } from './types'
import { refreshChats } from './refresh'
import { stillHere } from './still-here'
import { app } from '../core/app'
import { api } from '../core/net/api'

/** Opens the private chat with somebody; the first time the server makes it. `found` runs once there is one. */
export async function openPersonChat(userId: number, found?: () => void): Promise<void> {
  const here = stillHere()
  const { chat } = await api<{ chat: Chat }>('/chats/private', { method: 'POST', body: { user_id: userId } })
  found?.()
  await refreshChats()
  if (here()) void app.openChat(chat.id)
}
