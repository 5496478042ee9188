// Who has named the user, chat by chat, until they have seen it. Kept on this device: of a sealed group the server can't know it.
import { deviceMemory } from '../core/device'
import { S } from '../core/state'

/** By chat, the first unread message that names the user; -1 when only the chat is known. */
type Mentions = Record<string, number>

const key = (): string => `mentions:${S.me?.id ?? 0}`

export function mentionsAll(): Mentions {
  const stored = deviceMemory.json<Mentions>(key())
  return stored && typeof stored === 'object' ? stored : {}
}

export function mentionOf(chatId: number): number {
  return mentionsAll()[chatId] || 0
}

/** Remembers a mention unless an earlier one waits in that chat; 0 forgets it. */
export function setMention(chatId: number, messageId: number): void {
  const mentions = mentionsAll()
  if (messageId ? mentions[chatId] : !mentions[chatId]) return
  if (messageId) mentions[chatId] = messageId
  else delete mentions[chatId]
  deviceMemory.setJson(key(), mentions)
}

/** Does the text name the user? */
export function mentionsMe(text: string): boolean {
  const me = S.me?.username.toLowerCase()
  if (!me) return false
  return [...` ${text}`.matchAll(/\W@(\w{3,32})/g)].some(([, name]) => name!.toLowerCase() === me)
}
