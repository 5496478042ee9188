// The chat list as the server sent it, kept on the device: the previews on screen are opened, and what is sealed stays sealed here.
import type { Chat } from './types'
import { inPlace } from './order'
import { snapPut } from '../core/net/copies'
import { soon } from '../core/soon'
import { S } from '../core/state'

let kept: Chat[] = []
let keptFor: number | undefined

const ownRecord = (chat: Chat): Chat => {
  const read = S.readSent.get(chat.id) ?? 0
  const { last_message: last, last_read_message_id: known = 0 } = chat
  // The server may not have heard of this page's reading when it answered.
  return {
    ...chat,
    last_message: last && { ...last },
    ...(read > known && { last_read_message_id: read, ...((last?.id ?? 0) <= read && { unread: 0 }) }),
  }
}

/** Call it before the previews are opened. What it answers makes these the chats that later changes are written into. */
export function copyOf(chats: readonly Chat[]): () => void {
  const copy = chats.map(ownRecord)
  return () => {
    kept = copy
    keptFor = S.me?.id
  }
}

export function keptChat(id: number): Chat | undefined {
  return kept.find(one => one.id === id)
}

const SAVE_MS = 400

export function storeList(): void {
  if (S.me?.id === keptFor) void snapPut('/chats', kept)
}

export function changeKept(id: number, fields: Partial<Chat>): void {
  const chat = keptChat(id)
  if (!chat) return
  Object.assign(chat, fields)
  if (fields.last_message !== undefined) kept = inPlace(kept, id)
  soon(storeList, SAVE_MS)
}

/** A chat has begun: without a network it must open with what was written there, though no list has come since. */
export function addKept(chat: Chat): void {
  if (kept.some(({ id }) => id === chat.id)) return
  kept = [ownRecord(chat), ...kept]
  storeList()
}

export function dropKept(id: number): void {
  kept = kept.filter(chat => chat.id !== id)
  storeList()
}
