// What was read or came in without a link, or while one was dying: its senders are told as soon as the list has come over a new one.
import type { Chat, RealtimeLink } from './types'
import { linkAnswers, timeToSend } from './link-watch'
import { app } from '../core/app'
import { ck, offGet, offPut } from '../core/net/offline'
import { S } from '../core/state'

/** The link on which this was last done, and the newest message that was in the list then. */
let toldOn = ''
let told = 0
let known: Promise<void> | undefined

/** The same of the last link that has surely passed it on, also that of an earlier page. */
const PLACE = 'delivered'

/** Call it with the server's list as it came: before this page's own reading is written into it. */
export async function tellMissedReceipts(chats: readonly Chat[], link: RealtimeLink): Promise<void> {
  const id = link.id!
  const isNew = toldOn !== id
  toldOn = id
  const due: { chat_id: number; message_id: number }[] = []
  let newest = 0
  for (const chat of chats) {
    const { id: chat_id, type, unread, last_message, last_read_message_id: heard = Infinity } = chat
    const message_id = last_message?.id ?? 0
    const read = S.readSent.get(chat_id) ?? 0
    if (isNew && read > heard) link.emit('chat:read', { chat_id, message_id: read })
    if (unread && message_id > read && (type === 'private' || type === 'group') && app.opensHere(chat))
      due.push({ chat_id, message_id })
    newest = Math.max(newest, message_id)
  }
  if (isNew)
    known = offGet<number>('kv', ck(PLACE)).then(stored => {
      told = stored ?? 0
    })
  await known
  const news = due.filter(({ message_id }) => message_id > told)
  if (newest <= told || !link.connected || link.id !== id) return
  told = newest
  if (news.length) link.emit('chat:delivered', { chats: news })
  if (await linkAnswers(link, timeToSend(news))) void offPut('kv', ck(PLACE), newest)
}
