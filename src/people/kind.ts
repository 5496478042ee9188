import type { Chat } from '../chats/types'

/** What a chat with more than two people is called. */
export function kindWord({ type }: Pick<Chat, 'type'>): string {
  return type === 'channel' ? 'کانال' : 'گروه'
}
