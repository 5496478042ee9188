// What was read or came in without a link, or while one was dying: its senders are told as soon as the list has come over a new one.
import type { Chat } from './types'
import { app } from '../core/app'
import { S } from '../core/state'

/** `link` is the id of the one that the list came over. */
export function tellMissedReceipts(chats: readonly Chat[], link: string): void {
  repeatRead(chats, link)
  tellDelivered(chats)
}

/** The link on which this was last done: once is enough. */
let repeatedOn = ''

function repeatRead(chats: readonly Chat[], link: string): void {
  if (repeatedOn === link) return
  repeatedOn = link
  delivered.clear()
  for (const { id, last_read_message_id: known = Infinity } of chats) {
    const read = S.readSent.get(id) ?? 0
    if (read > known) S.socket!.emit('chat:read', { chat_id: id, message_id: read })
  }
}

/** By chat, the newest message of which its sender knows that it has reached this device. */
const delivered = new Map<number, number>()

/** What arrived while this device was offline gets its second tick. */
function tellDelivered(chats: readonly Chat[]): void {
  if (!S.socket?.connected) return
  const due = chats.filter(app.opensHere).flatMap(({ id, type, unread, last_message }) => {
    const newest = last_message?.id
    return unread && newest && (type === 'private' || type === 'group') && (delivered.get(id) ?? 0) < newest
      ? { chat_id: id, message_id: newest }
      : []
  })
  for (const { chat_id, message_id } of due) delivered.set(chat_id, message_id)
  if (due.length) S.socket.emit('chat:delivered', { chats: due })
}
