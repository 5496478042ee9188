// Loads the chat list: from the server, or from the copy on this device while there is no way to it.
import type { Chat } from './types'
import { renderChatList } from './list'
import { e2eeDecryptPreviews } from './sealed-previews'
import { renderNav } from '../core/frame/dock'
import { api } from '../core/net/api'
import { snapGet, snapPut } from '../core/net/copies'
import { S, signedIn } from '../core/state'

let run: Promise<void> | undefined
let again = false

/**
 * The one way to reload the list; every event asks for it. One load runs at a time and at most one more follows it,
 * and the promise settles after a load that began after this call.
 */
export function refreshChats(): Promise<void> {
  again = true
  return run ??= loadWhileAsked()
}

/** Something has changed that an answer on its way may not know: then another one follows it. */
export function outdateChats(): void { if (run) again = true }

async function loadWhileAsked(): Promise<void> {
  try {
    while (again) {
      again = false
      await loadChats()
    }
  } finally { run = undefined }
}

async function loadChats(): Promise<void> {
  if (!signedIn()) return
  const reader = S.me!.id
  const found = await serverList() ?? await snapGet<Chat[]>('/chats')
  if (S.me?.id !== reader) return
  if (!found) return failed()

  const chats = [...found.v.filter(chat => chat.id === S.officialId), ...found.v.filter(chat => chat.id !== S.officialId)]
  await e2eeDecryptPreviews(chats)
  for (const chat of chats) {
    // The server hadn't yet heard of this page's reading when it answered.
    if (chat.unread && (chat.last_message?.id ?? 0) <= (S.readSent.get(chat.id) ?? -1)) chat.unread = 0
  }
  S.chats = chats
  S.chatsState = 'ok'
  S.chatsAt = found.at
  if (!found.at) ackDelivered(chats)
  if (S.tab === 'chats') renderChatList()
  renderNav()
}

/** Nothing when it can't be had. */
async function serverList(): Promise<{ v: Chat[]; at: 0 } | undefined> {
  try {
    const { chats } = await api<{ chats: Chat[] }>('/chats')
    // Records of its own, because the previews are opened in these: what is sealed stays sealed on the device.
    void snapPut('/chats', chats.map(chat => ({ ...chat, last_message: chat.last_message && { ...chat.last_message } })))
    return { v: chats, at: 0 }
  } catch { return undefined /* the device copy stands in */ }
}

function failed(): void {
  // Nobody with fifty chats is told that there are none.
  if (S.chatsState === 'ok') return
  S.chatsState = 'error'
  if (S.tab === 'chats') renderChatList()
}

/** By chat, the newest message of which its sender knows that it has reached this device. */
const delivered = new Map<number, number>()

/** What arrived while this device was offline gets its second tick. */
function ackDelivered(chats: Chat[]): void {
  if (!S.socket?.connected) return
  const due = chats.flatMap(({ id, type, unread, last_message }) => {
    const newest = last_message?.id
    return unread && newest && (type === 'private' || type === 'group') && (delivered.get(id) ?? 0) < newest ? { chat_id: id, message_id: newest } : []
  })
  for (const { chat_id, message_id } of due) delivered.set(chat_id, message_id)
  if (due.length) S.socket.emit('chat:delivered', { chats: due })
}
