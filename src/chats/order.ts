// Where a chat stands in the list, which the server orders in the same way.
import type { Chat } from './types'
import { S } from '../core/state'

const pinned = ({ id, chat_pinned }: Chat): boolean => !!chat_pinned || id === S.officialId
const latest = ({ last_message }: Chat): number => last_message?.created_at ?? 0

/** The list once this chat has another newest message: below what is pinned the newest comes first. */
export function inPlace(chats: Chat[], id: number): Chat[] {
  const chat = chats.find(one => one.id === id)
  if (!chat || pinned(chat)) return chats
  const others = chats.filter(one => one !== chat)
  const at = others.findIndex(one => !pinned(one) && latest(one) <= latest(chat))
  return at < 0 ? [...others, chat] : [...others.slice(0, at), chat, ...others.slice(at)]
}
