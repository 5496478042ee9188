// The server tells when somebody comes or goes, and answers who is there only when asked.
import type { Chat } from './types'
import { patchChat } from './list'
import { app } from '../core/app'
import { api } from '../core/net/api'
import { S } from '../core/state'

/** Asks once a chat with people has joined those in the list. */
export async function greetNewcomers(chats: readonly Chat[]): Promise<void> {
  const known = new Set(S.chats.map(({ id }) => id))
  const joined = chats.filter(({ id, type }) => !known.has(id) && (type === 'private' || type === 'group'))
  if (!joined.length) return
  const answer = await api<{ online: number[] }>('/online').catch(() => null)
  for (const id of answer?.online ?? []) S.onlineSet.add(id)
  for (const { id } of joined) patchChat(id)
  app.updateChatStatus()
}
