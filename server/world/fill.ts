// Fills a chat with many messages at once, to see how the app bears a long thread. For trials only.
import { control } from '../ground/api'
import { bodyOf, id, whole } from '../ground/checks'
import { seconds } from '../ground/clock'
import { sealFor } from '../chats/bulk-seal'
import { isSealed, membersOf, myChat } from '../chats/chats'
import { storeMessage, threadOf } from '../chats/message-records'

/**
 * Adds a POST route that writes a given number of made-up messages into one chat. Each text is
 * worked out from its message number, and all of them are sealed together before the first is
 * stored. A plain loop then stores them in order, so a reply can point at an id that already
 * exists.
 */
const WORDS =
  'سلام خوبی امروز هوا عالیه بریم کوه چای با من عکس‌ها رو دیدی آره خیلی قشنگ بود hello از فردا شروع کنیم موافقم حتماً 😂 ❤️'.split(
    ' ',
  )
/**
 * No chance is involved, so the same seed gives the same text: seed 1 makes 1 + 7 = 8 words, seed
 * 23 makes one, and 23 is the longest.
 */
const say = (seed: number): string =>
  Array.from(
    { length: 1 + ((seed * 7) % 23) },
    (_, place) => WORDS[(seed * 31 + place * place * 7) % WORDS.length],
  ).join(' ')

// { chat_id, user_id of a member, count }: everybody in the chat has said something, in turn.
control.post('/fill', async c => {
  const { chat_id, user_id, count } = await bodyOf(c, { chat_id: id, user_id: id, count: whole(1, 100_000) })
  const { chat } = myChat(user_id, chat_id)
  const people = membersOf(chat)
  const seal = isSealed(chat) ? await sealFor(people) : async (text: string) => Promise.resolve({ text })
  // An empty chat starts far enough back for steps of 600 seconds; otherwise the new messages are
  // spread evenly from the last one until now.
  const last = threadOf(chat.id).at(-1)?.created_at ?? seconds() - count * 600
  const step = (seconds() - last) / count
  const texts = await Promise.all(Array.from({ length: count }, (_, index) => seal(say(index + 1))))
  const ids: number[] = []
  for (let number = 1; number <= count; number++) {
    // Message 9 answers message 6: eight ids are stored by then, and the third from the end is the
    // sixth.
    const answers = number % 9 === 0 && ids.at(-3)
    ids.push(
      storeMessage({
        chat_id,
        sender_id: people[(number >> 1) % people.length]!,
        created_at: Math.floor(last + number * step),
        ...(number % 15
          ? { type: 'text', ...texts[number - 1]! }
          : { type: 'sticker', text: '', file_path: '/stickers/smile.svg' }),
        ...(answers && { reply_to: answers }),
        ...(number % 11 === 0 && { reactions: { [people[0]!]: '❤️' } }),
      }).id,
    )
  }
  return c.json({ first: ids[0], last: ids.at(-1) })
})
