// The ordinary chat of two: the server rings only people who share one, and the call's line is written there.
import type { Chat } from '../../chats/types'
import { app } from '../../core/app'
import { S } from '../../core/state'

export function dmWith(peerId: number): Chat | undefined {
  return S.chats.find(
    chat => chat.type === 'private' && Number(chat.peer_id) === Number(peerId) && !app.isSecretChat(chat),
  )
}

/** Makes sure that the chat is there. If it can't be had, the server's refusal of the ring says why. */
export async function ensureDmWith(peerId: number): Promise<void> {
  if (!dmWith(peerId))
    await app.privateChat(Number(peerId)).catch(() => {
      /* said by the refusal */
    })
}
