// Where a chat stands in the list, which the server orders in the same way.
import type { Chat } from './types'
import { S } from '../core/state'

/** What is pinned stands above the others, the official channel above all. */
const rank = ({ id, chat_pinned }: Chat): number => (id === S.officialId ? 2 : chat_pinned ? 1 : 0)
const latest = ({ last_message }: Chat): number => last_message?.created_at ?? 0

/**
 * The list once something has happened to this chat: the newest comes first. Where its newest message was deleted it can only go
 * down: how old an empty chat beside it is, only the server knows.
 */
export function inPlace(chats: Chat[], id: number, event: 'message' | 'deletion' | 'pin'): Chat[] {
  const from = chats.findIndex(chat => chat.id === id)
  const chat = chats[from]
  if (!chat || (rank(chat) && event !== 'pin')) return chats
  const others = chats.filter(one => one !== chat)
  const isAbove = (one: Chat): boolean =>
    rank(one) > rank(chat) || (rank(one) === 0 && rank(chat) === 0 && latest(one) > latest(chat))
  const below = others.map(isAbove).lastIndexOf(true) + 1
  const at = event === 'deletion' ? Math.max(from, below) : below
  return [...others.slice(0, at), chat, ...others.slice(at)]
}
