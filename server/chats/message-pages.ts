// Reading a chat, page by page.
import { normSearch } from '../../src/core/text'
import { api, Refusal } from '../ground/api'
import { signedIn } from '../accounts/accounts'
import { bodyOf, fields, id, listOf, whole, wrong } from '../ground/checks'
import { askedChat, chatOf, isSealed, sees, type Member } from './chats'
import { placeAfter, threadOf, type StoredMessage } from './message-records'
import { viewFor } from './message-view'

const PAGE = 50

/** Up to so many messages that this reader sees, from a place in the thread backwards or onwards; oldest first. */
function take(
  thread: readonly StoredMessage[],
  mine: Member,
  userId: number,
  from: number,
  step: 1 | -1,
  most = PAGE,
): StoredMessage[] {
  const taken: StoredMessage[] = []
  for (let place = from; taken.length < most && thread[place] && thread[place]!.id > mine.from; place += step) {
    if (sees(mine, userId, thread[place]!)) taken.push(thread[place]!)
  }
  return step > 0 ? taken : taken.reverse()
}

api.get('/chats/:id/messages', c => {
  const { me, chat, mine } = askedChat(c)
  const thread = threadOf(chat.id)
  const { before, after, around, q } = c.req.query()
  const show = viewFor(chat, me.id)
  const page = (messages: StoredMessage[], more?: boolean): Response => c.json({ messages: messages.map(show), more })

  if (q) {
    if (isSealed(chat)) throw new Refusal('پیام‌های این گفتگو رمز شده‌اند و فقط روی دستگاه‌ها جستجو می‌شوند')
    const sought = normSearch(q)
    return page(
      thread
        .filter(
          message =>
            message.type !== 'service' && normSearch(message.text).includes(sought) && sees(mine, me.id, message),
        )
        .slice(-PAGE),
    )
  }
  const id = whole()(Number(before ?? after ?? around ?? 0))
  if (before) return page(take(thread, mine, me.id, placeAfter(thread, id - 1) - 1, -1))
  if (!after && !around) return page(take(thread, mine, me.id, thread.length - 1, -1))

  const place = placeAfter(thread, Math.max(id, mine.from))
  const older = around ? take(thread, mine, me.id, place - 1, -1, PAGE / 2) : []
  // One more than fits says whether anything follows.
  const newer = take(thread, mine, me.id, place, 1, PAGE - older.length + 1)
  const more = newer.length > PAGE - older.length
  return page([...older, ...(more ? newer.slice(0, -1) : newer)], more)
})

const kept = fields({ chat_id: id, from: whole(), to: whole(), count: whole() })

/** A device tells how many messages it keeps between two places. Where there are more or fewer it hears which ones, and which chats are over for its user. */
api.post('/messages/compare', async c => {
  const { me } = signedIn(c)
  const asked = (await bodyOf(c, { kept: listOf(kept, 2000) })).kept.sort(
    (one, other) => one.chat_id - other.chat_id || one.from - other.from,
  )
  // No message is looked at twice, or one request would read a long chat two thousand times.
  if (asked.some(({ chat_id, from }, at) => chat_id === asked[at - 1]?.chat_id && from <= asked[at - 1]!.to)) wrong()
  const isIn = (chat_id: number): boolean => !!chatOf(chat_id)?.members[me.id]
  return c.json({
    me: me.id,
    over: [...new Set(asked.map(({ chat_id }) => chat_id))].filter(chat_id => !isIn(chat_id)),
    differ: asked.flatMap(({ chat_id, from, to, count }) => {
      const thread = threadOf(chat_id)
      const mine = chatOf(chat_id)?.members[me.id]
      if (!mine) return []
      const ids = thread
        .slice(placeAfter(thread, from - 1), placeAfter(thread, to))
        .filter(message => sees(mine, me.id, message))
        .map(message => message.id)
      return ids.length === count ? [] : [{ chat_id, from, to, ids }]
    }),
  })
})
