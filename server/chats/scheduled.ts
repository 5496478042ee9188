// Messages that wait here, sealed as they will be sent, until their time.
import { accountOf, signedIn } from '../accounts/accounts'
import { api, done, Refusal } from '../ground/api'
import { bodyOf, flag, id, idIn, maybe, text, whole } from '../ground/checks'
import { later, now, seconds } from '../ground/clock'
import { askedChat, chatOf, isSealed, savedChat, type Chat } from './chats'
import { answering, burning, plainText } from './message-content'
import { mayPost, post } from './message-send'
import { sentAs, type NewMessage } from './message-records'
import { tell } from '../ground/realtime'
import { push } from '../ground/push'
import { forMembers, sealedContent, sealedFields } from './sealing'
import { onLoad, saveSoon, table } from '../ground/state'

/**
 * send_at is in seconds. The message is kept ready for posting, so at its time only the keys and
 * the chat's burning are worked out again.
 */
interface Scheduled {
  id: number
  send_at: number
  message: NewMessage
}
/**
 * The table and the timers go together by identity: a timer holds the very object that stood here
 * when it was set.
 */
const scheduled = table('scheduled', () => ({ last: 0, list: {} as Record<number, Scheduled> }))

/**
 * Run by a timer that nobody cancels. It acts only if its own object still stands in the list, so
 * after a deletion or a replacement under the same number the old timer does nothing.
 */
function send(one: Scheduled): void {
  const { id, message } = one
  // Taken back, or written anew.
  if (scheduled.list[id] !== one) return
  // Taken out before posting, so a failure on the way can't leave it to be sent a second time.
  delete scheduled.list[id]
  const chat = chatOf(message.chat_id)
  const sender = accountOf(message.sender_id)!
  try {
    // Checked at sending time, since the writer may have left, been banned or closed the account
    // while the message waited.
    if (!chat?.members[sender.id] || sender.banned || sender.closed) throw new Refusal('دیگر عضوِ این گفتگو نیستی')
    mayPost(chat, sender)
    deliver(chat, message)
  } catch (error) {
    // Only a refusal leads to the saved chat. Other errors go on to the caller, and finally still
    // saves the shortened list.
    if (!(error instanceof Refusal)) throw error
    // The words stand nowhere else any more, and their writer may not even get into that chat.
    deliver(savedChat(sender.id), { ...message, client_id: undefined, reply_to: undefined })
    const reason = error.message === 'forbidden' ? 'اجازهٔ ارسال در این گفتگو را نداری' : error.message
    const told = `${reason} — متنش در «پیام‌های ذخیره‌شده» است`
    tell(sender.id, 'scheduled:failed', { chat_id: message.chat_id, error: told })
    push(sender.id, { title: 'پیامِ زمان‌بندی‌شده فرستاده نشد', body: told })
  } finally {
    saveSoon()
  }
}

/** People have come and gone since it was sealed. */
function deliver(chat: Chat, message: NewMessage): void {
  // The later spreads win: the target chat replaces the stored one, and the keys are fitted to its
  // present members. Without keys, false spreads to nothing.
  post({ ...message, chat_id: chat.id, ...(message.keys && forMembers(chat, message.keys)), ...burning(chat) })
}

/**
 * For a time already past, as after a stop, the delay is zero or negative.
 */
const wait = (one: Scheduled): void => {
  later(one.send_at * 1000 - now(), () => send(one))
}
// Those that are due together go in their order.
onLoad.push(() =>
  Object.values(scheduled.list)
    .sort((one, other) => one.send_at - other.send_at)
    .forEach(wait),
)

api.get('/chats/:id/scheduled', c => {
  const { me, chat } = askedChat(c)
  // Members see only what they have scheduled themselves, never what waits from others.
  const mine = Object.values(scheduled.list).filter(
    ({ message }) => message.chat_id === chat.id && message.sender_id === me.id,
  )
  return c.json({
    scheduled: mine
      .sort((a, b) => a.send_at - b.send_at)
      .map(({ id, send_at, message }) => ({
        id,
        send_at,
        text: message.text,
        enc: message.enc ?? 0,
        enc_key: message.keys?.[me.id]?.payload,
      })),
  })
})

const YEAR = 366 * 86_400

api.post('/chats/:id/scheduled', async c => {
  const { me, chat } = askedChat(c)
  const given = await bodyOf(c, {
    ...sealedFields,
    enc: maybe(flag),
    text: maybe(text(100_000)),
    send_at: maybe(whole()),
    cid: maybe(text(100)),
    reply_to: maybe(id),
  })
  // The answer to an earlier request got lost: it has gone since, or waits here and is replaced.
  if (given.cid && sentAs(me.id, given.cid)) return done(c)
  mayPost(chat, me)
  // A missing time is refused together with one less than 30 seconds ahead.
  if (!given.send_at || given.send_at < seconds() + 30) throw new Refusal('زمانِ ارسال باید در آینده باشد')
  if (given.send_at > seconds() + YEAR) throw new Refusal('زمانِ ارسال حداکثر یک سالِ دیگر است')
  if (isSealed(chat) && !given.enc) throw new Refusal('این گفتگو فقط پیامِ رمزشده می‌پذیرد — برنامه را به‌روز کن')
  const content = isSealed(chat) ? sealedContent(chat, me, given) : { text: plainText(given.text) }
  if (!content.text.trim()) throw new Refusal('متن پیام خالی است')
  // Without a cid nothing matches, so such a request makes a new entry each time.
  const before = Object.values(scheduled.list).find(
    ({ message }) => given.cid && message.sender_id === me.id && message.client_id === given.cid,
  )
  // A replacement keeps its number and does not use up a new one. If number 5 moves from ten to
  // eleven o'clock, the timer for ten finds another object under 5 and stops.
  const number = before?.id ?? ++scheduled.last
  const { send_at, cid: client_id, reply_to } = given
  wait(
    (scheduled.list[number] = {
      id: number,
      send_at,
      message: {
        chat_id: chat.id,
        sender_id: me.id,
        type: 'text',
        client_id,
        ...answering(chat, reply_to),
        ...content,
      },
    }),
  )
  return done(c)
})

api.delete('/scheduled/:id', c => {
  const { me } = signedIn(c)
  const id = idIn(c)
  // A number that does not exist and one that belongs to somebody else get the same answer, so
  // neither can be told from the other.
  if (scheduled.list[id]?.message.sender_id !== me.id) throw new Refusal('این پیام دیگر نیست', 404)
  delete scheduled.list[id]
  return done(c)
})
