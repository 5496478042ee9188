// Who of a new chat's people is online. The server tells by itself only when somebody comes or goes.
import type { Chat } from './types'
import { patchChat } from './list'
import { app } from '../core/app'
import { api } from '../core/net/api'
import { S } from '../core/state'

/** Call it before `chats` takes the old list's place. */
export async function greetNewcomers(chats: readonly Chat[]): Promise<void> {
  const known = new Set(S.chats.map(({ id }) => id))
  const joined = chats.filter(({ id, type }) => !known.has(id) && (type === 'private' || type === 'group'))
  if (!joined.length) return
  const answer = await api<{ online: number[] }>('/online').catch(() => null)
  for (const id of answer?.online ?? []) S.onlineSet.add(id)
  for (const { id } of joined) patchChat(id)
  app.updateChatStatus()
}
