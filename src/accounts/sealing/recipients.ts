// Whose keys a chat's messages are sealed for.
import { api } from '../../core/net/api'
import { S } from '../../core/state'
import { inBatches } from './batches'
import { E2EE } from '../keys/e2ee'
import { e2kApi, e2kImport } from '../keys/key-answers'
import type { Chat } from '../../chats/types'
import type { Recipient } from './envelope'

/** The private chat whose other person has no key yet, as far as the server said; 0 for none. */
let noKeyChat = 0
export function peerHasNoKey(chat: Chat): boolean { return noKeyChat === chat.id }

/** Null when nothing can be sealed for this chat now: keys are missing, or it is a channel. */
export async function e2eeChatRecipients(chat: Chat | null | undefined): Promise<Recipient[] | null> {
  if (!chat || !S.me || !E2EE.supported()) return null
  if (noKeyChat === chat.id) noKeyChat = 0
  const own = S.me.id
  if (chat.type === 'group') return groupReaders(chat.id, own)
  const mine = chat.type === 'saved' || chat.type === 'private' ? await reader(own) : null
  if (!mine || chat.type === 'saved') return mine && [mine]
  if (!chat.peer_id) return null
  const peer = await reader(chat.peer_id)
  if (!peer && await lacksKey(chat.peer_id)) noKeyChat = chat.id
  return peer && [mine, peer]
}

async function reader(userId: number): Promise<Recipient | null> {
  const pubKey = await E2EE.peerPub(userId, e2kApi).catch(() => null)
  return pubKey && { userId, pubKey }
}

/** Only the server's own word counts: a lookup that failed says nothing about the person. */
async function lacksKey(user: number): Promise<boolean> {
  try {
    const answer = await api<{ pub?: string } | undefined>(`/e2ee/key/${user}`)
    return !!answer && !answer.pub
  } catch { return false /* nobody knows */ }
}

async function groupReaders(chatId: number, own: number): Promise<Recipient[] | null> {
  const answer = await e2kApi(`/e2ee/chat/${chatId}/keys`).catch(() => null) as { keys?: { user_id: number; pub: string }[] } | null | undefined
  const members = await inBatches(answer?.keys ?? [], async ({ user_id, pub }): Promise<Recipient | null> => {
    const [pubKey, kid] = await Promise.all([e2kImport(pub), E2EE.kidOf(pub).catch(() => undefined)])
    return pubKey && { userId: user_id, pubKey, ...kid && { kid } }
  })
  const found = members.filter(member => member !== null)
  // Who writes must always be able to read it.
  return found.some(member => member.userId === own) ? found : null
}
