// The ordinary chat of two: the server rings only people who share one, and the call's line is written there.
import type { Chat } from '../../chats/types'
import { app } from '../../core/app'
import { api } from '../../core/net/api'
import { S } from '../../core/state'

export function dmWith(peerId: number): Chat | undefined {
  return S.chats.find(chat => chat.type === 'private' && Number(chat.peer_id) === Number(peerId) && !app.isSecretChat(chat))
}

/** Fails with words for people. */
export async function ensurePrivateChat(userId: number): Promise<Chat> {
  const { chat } = await api<{ chat: Chat }>('/chats/private', { method: 'POST', body: { user_id: Number(userId) } })
  // Its row is enough to ring and to write: on a thin line the whole list may take minutes.
  app.listChat(chat)
  void app.refreshChats()
  return S.chats.find(({ id }) => id === chat.id) ?? chat
}

/** Makes sure that the chat is there. If it can't be had, the server's refusal of the ring says why. */
export async function ensureDmWith(peerId: number): Promise<void> {
  if (!dmWith(peerId)) await ensurePrivateChat(peerId).catch(() => { /* said by the refusal */ })
}
