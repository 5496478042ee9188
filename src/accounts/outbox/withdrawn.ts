// Messages taken back after an attempt that nobody answered. Should one turn out to have reached the server, it is deleted there.
import { api, type ApiError } from '../../core/net/api'
import { ck, offChange, offGet } from '../../core/net/offline'
import { S } from '../../core/state'
import type { Message } from '../../conversation/types'

interface Withdrawn { cid: string; chat_id: number; at: number }

/** Longer than any network holds back what it was given. */
const MAY_ARRIVE_MS = 3_600_000

export async function rememberWithdrawn(cid: string, chat_id: number): Promise<void> {
  await offChange<Withdrawn[]>('kv', ck('withdrawn'), (list = []) => [...list, { cid, chat_id, at: Date.now() }])
}

/** Looks for messages taken back in the chats for which they were meant. */
export async function deleteWithdrawn(): Promise<void> {
  for (const { cid, chat_id, at } of await offGet<Withdrawn[]>('kv', ck('withdrawn')) ?? []) {
    let messages: Message[]
    try { messages = (await api<{ messages: Message[] }>(`/chats/${chat_id}/messages`)).messages } catch (failure) {
      const { status } = failure as ApiError
      if (status !== 403 && status !== 404) continue
      messages = [] // The chat is closed to this user.
    }
    const landed = messages.find(message => message.client_id === cid && message.sender_id === S.me?.id)
    if (landed) S.socket?.emit('message:delete', { id: landed.id, for_everyone: true })
    // One that was found there stays noted until it is gone.
    if (!landed && Date.now() - at > MAY_ARRIVE_MS) {
      await offChange<Withdrawn[]>('kv', ck('withdrawn'), (list = []) => list.filter(kept => kept.cid !== cid))
    }
  }
}
