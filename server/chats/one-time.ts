// Media that may be looked at once.
import { signedIn } from '../accounts/accounts'
import { api, done, Refusal, type Asked } from '../ground/api'
import { idIn } from '../ground/checks'
import { later, now, seconds } from '../ground/clock'
import { chatOf, membersOf, type Chat } from './chats'
import { findMessage, type Found } from './message-changes'
import { allMessages, changeMessage, eraseMessages, type StoredMessage } from './message-records'
import { tell } from '../ground/realtime'
import { onLoad, saveSoon } from '../ground/state'

/**
 * All three routes below start here, so each refuses a message without a view_ttl before it
 * changes or tells anything.
 */
function oneTime(c: Asked): Found {
  const found = findMessage(signedIn(c).me, idIn(c))
  if (!found.message.view_ttl) throw new Refusal('این رسانه یک‌بارمصرف نیست')
  return found
}

/** Used up by one reader; once nobody is left who could open it, it is gone for everybody. */
function burn(chat: Chat, message: StoredMessage, userId: number): void {
  // The viewer's closing and the timer can both come for the same reader; whichever is second ends
  // here.
  if (message.erased || message.hidden?.includes(userId)) return
  changeMessage(message, { hidden: [...(message.hidden ?? []), userId] })
  // hidden is read after the change and so includes this reader. In a group with readers B and C,
  // B's look leaves C waiting; after C's nobody is left and the message is erased.
  const waiting = membersOf(chat).filter(id => id !== message.sender_id && !message.hidden!.includes(id))
  const gone = userId === message.sender_id || !waiting.length
  tell(gone ? membersOf(chat) : userId, 'message:burned', { id: message.id })
  if (gone) eraseMessages([message])
  saveSoon()
}

/** A viewer that was killed never says that it has closed. */
const LONGEST_LOOK = 3600

function burnLater(message: StoredMessage, userId: number): void {
  // A positive view_ttl of 30 opened at second 1000 burns at 1040, with ten seconds to spare. A
  // negative one sets no limit of its own and falls back on the hour.
  const seen = message.view_ttl! > 0 ? message.view_ttl! + 10 : LONGEST_LOOK
  later((message.opened![userId]! + seen) * 1000 - now(), () => {
    const chat = chatOf(message.chat_id)
    if (chat) burn(chat, message, userId)
  })
}
// Timers end with the process, but the opened marks are stored, so each is turned into a timer
// again. The keys of opened are strings, hence Number.
onLoad.push(() => {
  for (const message of allMessages())
    for (const reader of Object.keys(message.opened ?? {})) burnLater(message, Number(reader))
})

api.post('/messages/:id/open', c => {
  const { me, message } = oneTime(c)
  if (message.sender_id === me.id) throw new Refusal('این را خودت فرستادی')
  if (message.opened?.[me.id]) throw new Refusal('این رسانه یک بار باز شده است', 410)
  const at = seconds()
  // Marked before the answer goes out, so a second request meets the 410 above. The timer reads
  // this mark and must come after it.
  changeMessage(message, { opened: { ...message.opened, [me.id]: at } })
  tell(message.sender_id, 'message:opened', { id: message.id, at })
  burnLater(message, me.id)
  return c.json({ ttl: message.view_ttl })
})

api.post('/messages/:id/burn', c => {
  const { me, chat, message } = oneTime(c)
  burn(chat, message, me.id)
  return done(c)
})

api.post('/messages/:id/screenshot', c => {
  const { me, message } = oneTime(c)
  tell(message.sender_id, 'message:screenshot', { by: me.display_name })
  return done(c)
})
