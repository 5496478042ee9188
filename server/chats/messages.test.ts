// @vitest-environment node
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import type { Message } from '../../src/conversation/types'
import { accountOf } from '../accounts/accounts'
import { privacy } from '../accounts/privacy-choices'
import { sealed, Someone, WRAPPED } from './chat.fixture'
import '.'
import { here } from '../ground/here'
import { ask, connect, origin, restart, trialServer, type Newcomer } from '../ground/trial'

// Everything below talks to this one server, so clock shifts, settings and roles carry over from
// test to test unless a test puts them back.
trialServer()

/**
 * Shared by nearly all tests and filled again after the restart. The tests lean on their order:
 * the first one needs this chat still without a message, and many later ones take the end of its
 * thread with at(-1).
 */
let sara: Someone, reza: Someone, chat: number
beforeAll(async () => {
  ;[sara, reza] = await Promise.all([Someone.called('sara'), Someone.called('reza')])
  // Opening the chat sends nothing. The first test relies on that when it expects no row for reza
  // yet.
  chat = await sara.chatWith(reza)
})

test('a new private chat shows at the other side with its first message, and each reader gets their own key only', async () => {
  expect(await reza.row(chat)).toBeUndefined()
  // Listening starts before the send, because the event may arrive ahead of the sender's answer.
  // The promise is awaited further down.
  const arrives = reza.hears<{ message: Message }>('message:new')
  const { message } = await sara.send(chat, { cid: 'first', ...sealed('سلام', sara, reza) })
  expect(message).toMatchObject({
    sender_name: 'sara',
    client_id: 'first',
    enc: 1,
    enc_key: WRAPPED,
    read: false,
    delivered: false,
  })
  const got = (await arrives).message
  expect(got).toMatchObject({ id: message!.id, enc_key: WRAPPED })
  // The client's own number goes back to the sender alone. The search for user_id runs over the
  // whole JSON text, so a reader's entry nested anywhere in the message would be caught too.
  expect(got).not.toHaveProperty('client_id')
  expect(JSON.stringify(got)).not.toContain('user_id')
  expect(await reza.row(chat)).toMatchObject({ title: 'sara', unread: 1, last_message: { id: message!.id } })
})

test('a repeated send is stored once, after a restart and after its deletion too', async () => {
  // One payload serves all four sends, so each carries the cid 'again', by which the server must
  // know the repeat.
  const payload = { cid: 'again', ...sealed('یک بار', sara, reza) }
  const first = await sara.send(chat, payload)
  // The whole answer is compared, not just the id: a client whose first answer got lost receives
  // the same one again.
  expect(await sara.send(chat, payload)).toEqual(first)
  // After this the repeat can be recognised only from what was saved. The old connections belong
  // to the stopped server, hence the fresh one for sara and the reconnecting of both at the end,
  // which later tests need.
  await restart()
  const back = await connect(sara)
  // With the timeout a missing answer rejects after five seconds, where a plain emitWithAck would
  // wait on.
  const repeat = (): Promise<unknown> =>
    back.timeout(5000).emitWithAck('message:send', { chat_id: chat, type: 'text', ...payload })
  expect(await repeat()).toMatchObject({ message: { id: first.message!.id } })
  await back.timeout(5000).emitWithAck('message:delete', { id: first.message!.id, for_everyone: true })
  // Neither a message nor an error comes back: the cid still counts as used although its message
  // is gone, so the repeat does not bring it to life again.
  expect(await repeat()).toEqual({})
  expect((await sara.thread(chat)).filter(message => message.client_id === 'again')).toEqual([])
  ;[sara, reza] = await Promise.all([sara.reconnected(), reza.reconnected()])
})

test('a sealed chat takes nothing that the server could read', async () => {
  const {
    body: { file_path },
  } = await ask<{ file_path: string }>('POST /upload', { as: sara, body: form('photo.png') })
  // The real name and the thumbnail are what a server could read of a file. Further down the same
  // object is sent with sealed words, and there the name must come back as 'file' and the
  // thumbnail must be missing.
  const file = { type: 'image', file_path, file_name: 'holiday.png', thumb: 'data:image/jpeg;base64,AAAA' }
  const group = (await sara.makes('group', 'گروه', reza)).id
  // The notes are not made here: each account's list is expected to hold a chat of type 'saved'
  // already.
  const notes = (await sara.ask<{ chats: { id: number; type: string }[] }>('GET /chats')).chats.find(
    row => row.type === 'saved',
  )!.id
  // Three chats times five payloads make fifteen refusals. The JSON given to expect as its second
  // argument names the payload that slipped through.
  for (const where of [chat, group, notes]) {
    for (const open of [
      { text: 'plain' },
      { ...file, text: 'caption' },
      file,
      { type: 'location', text: '35,51' },
      { type: 'poll', poll: { question: 'کی؟', options: ['1', '2'] } },
    ]) {
      expect((await sara.send(where, open)).error, JSON.stringify(open)).toContain('رمزشده')
    }
  }
  // The body stands after the spread and so replaces the sealed one. It has the fields iv and ct,
  // which shows that the right shape alone does not pass for sealed.
  expect(
    (await sara.send(chat, { ...sealed('x', sara, reza), body: '{"iv":"words that anybody reads","ct":"!"}' })).error,
  ).toContain('رمز نشده')
  // Sealed for reza only: a message that lacks a key for its own sender is refused as well.
  expect((await sara.send(chat, { ...sealed('x', reza) })).error).toContain('رمز نشده')
  // The same call with a single letter is accepted below, so it is the length of 12,000 characters
  // that brings 'bad-enc'.
  expect((await sara.send(chat, sealed('x'.repeat(12_000), sara, reza))).error).toBe('bad-enc')
  // A sticker is the exception: it goes through unsealed, with nothing but a path under /stickers.
  expect((await sara.send(chat, { type: 'sticker', file_path: '/stickers/smile.svg' })).message).toMatchObject({
    type: 'sticker',
  })
  // The size of 5 expected next is that of the word 'bytes' which form() uploads. The server
  // counts it, since the payload gives none.
  const sent = await sara.send(chat, { ...file, ...sealed('x', sara, reza) })
  expect(sent.message).toMatchObject({ file_path, file_name: 'file', file_size: 5 })
  expect(sent.message).not.toHaveProperty('thumb')
  // Editing must not be a way round the rule: a sealed message can't be turned into a plain one
  // afterwards.
  expect((await sara.emit('message:edit', { id: sent.message!.id, text: 'plain' })).error).toContain('رمزشده')
  expect((await sara.ask(`POST /chats/${chat}/scheduled`, { text: 'plain', send_at: 4e9 })).status).toBe(400)
})

test('what was deleted for everybody leaves the records, and its file goes with the last message that shares it', async () => {
  const {
    body: { file_path },
  } = await ask<{ file_path: string }>('POST /upload', { as: sara, body: form('secret.png') })
  const first = (await sara.send(chat, { type: 'image', file_path, cid: 'secret', ...sealed('راز', sara, reza) }))
    .message!.id
  // A second message by the other person names the same upload, so two messages now hold on to one
  // file.
  const second = (await reza.send(chat, { type: 'image', file_path, ...sealed('راز', sara, reza) })).message!.id
  // The star and the personal pin make reza's records point at the message too, and the deletion
  // has to clear the star away, as checked below.
  await reza.ask(`POST /messages/${first}/star`, {})
  await reza.emit('message:pin', { id: first, pinned: true, scope: 'me' })
  // Asks for the file as sara's page would, with her token in the query, and keeps only the
  // status.
  const there = async (): Promise<number> => (await fetch(`${origin()}${file_path}?token=${sara.token}`)).status
  const records = async (): Promise<{ messages: Record<number, object>; stars: object }> =>
    (await ask<never>('GET /_control/records')).body

  await sara.emit('message:delete', { id: first, for_everyone: true })
  // Still served, because the second message shares the file.
  expect(await there()).toBe(200)
  const { messages, stars } = await records()
  // The comparison is exact, so a forgotten field would fail it. What stays is a stub with the
  // sender and the client's number, and those two are what a repeated send is recognised by.
  expect(messages[first]).toEqual({
    id: first,
    sender_id: sara.user.id,
    client_id: 'secret',
    chat_id: 0,
    created_at: 0,
    type: 'text',
    text: '',
    erased: true,
  })
  // The list of stars itself remains, emptied.
  expect(stars).toEqual({ [reza.user.id]: [] })
  await reza.emit('message:delete', { id: second, for_everyone: true })
  expect(await there()).toBe(404)
  // Polled, because the removal from the disk may finish after the answer. The last part of the
  // path is the name of the stored file.
  await expect.poll(() => readdir(join(here.data, 'uploads'))).not.toContain(file_path.split('/').at(-1))
})

test("another's message goes for both only where staff take it away", async () => {
  const sent = async (): Promise<number> => (await reza.send(chat, sealed('بد', sara, reza))).message!.id
  // Gives a pair, whether sara still has the message and whether reza has it: [false, true] means
  // that it vanished for sara alone.
  const left = async (id: number): Promise<boolean[]> =>
    Promise.all([sara, reza].map(async who => (await who.thread(chat)).some(message => message.id === id)))
  const first = await sent()
  const second = await sent()
  // sara asks for everybody here, but as an ordinary user she only takes it out of her own thread.
  await sara.emit('message:delete', { id: first, for_everyone: true })
  expect(await left(first)).toEqual([false, true])
  // The server runs in this same process, so the role can be set on the account directly. It is
  // put back right after the deletion, or later tests would run with sara as staff.
  accountOf(sara.user.id)!.role = 'admin'
  await sara.emit('message:delete', { id: second, for_everyone: true })
  accountOf(sara.user.id)!.role = 'user'
  expect(await left(second)).toEqual([false, false])
})

/**
 * Builds an upload of five bytes whatever the name. The size check in the sealing test depends on
 * that length.
 */
function form(name: string): FormData {
  const data = new FormData()
  data.append('file', new File(['bytes'], name, { type: 'image/png' }))
  return data
}

test('pages meet without a gap, and say whether anything newer follows', async () => {
  const long = (await sara.makes('group', 'long', reza)).id
  // Fills the group with 130 messages at once instead of sending them. The spans below take for
  // granted that their ids follow one another without a hole.
  const {
    body: { first, last },
  } = await ask<{ first: number; last: number }>('POST /_control/fill', {
    body: { chat_id: long, user_id: sara.user.id, count: 130 },
  })
  const ids = async (query: string): Promise<number[]> => (await sara.thread(long, query)).map(message => message.id)
  // Both ends belong to the span: span(3, 5) is [3, 4, 5].
  const span = (from: number, upto: number): number[] =>
    Array.from({ length: upto - from + 1 }, (_, index) => from + index)
  // With no query the page is the newest fifty, from last - 49 to last.
  expect(await ids('')).toEqual(span(last - 49, last))
  // The id given as before is itself left out, so passing the oldest id of one page yields the
  // next page with neither overlap nor gap.
  expect(await ids(`?before=${last - 49}`)).toEqual(span(last - 99, last - 50))
  // A bound far beyond the newest message is no error and gives the newest page.
  expect(await ids(`?before=${Number.MAX_SAFE_INTEGER}`)).toEqual(span(last - 49, last))
  // Exactly fifty messages are newer than last - 50, so they fit on one page and nothing follows.
  // One id earlier there are fifty-one: the page is still fifty long and more turns true.
  expect(await sara.ask(`GET /chats/${long}/messages?after=${last - 50}`)).toMatchObject({
    more: false,
    messages: { length: 50 },
  })
  expect(await sara.ask(`GET /chats/${long}/messages?after=${last - 51}`)).toMatchObject({
    more: true,
    messages: { length: 50 },
  })
  // The page holds 24 messages before the one asked for, that one, and 25 after it, which again
  // makes fifty.
  const around = await ids(`?around=${first + 60}`)
  expect(around).toEqual(span(first + 36, first + 85))
  // Somebody deletes the middle of it for themselves: the page is filled up.
  await sara.emit('message:delete', { id: first + 60 })
  // The message asked for is hidden from sara now, yet its id still serves as the place to look
  // around.
  expect(await ids(`?around=${first + 60}`)).toHaveLength(50)
  expect((await reza.thread(long, `?around=${first + 60}`)).map(message => message.id)).toContain(first + 60)
})

test('a device that was away hears which of its messages are gone, only from its own chats, only where some are, and which chats are over', async () => {
  const ids: number[] = []
  // Sent one after another so that the ids rise in the order of the letters. Sending them together
  // would not promise that.
  for (const words of ['a', 'b', 'c', 'd']) ids.push((await sara.send(chat, sealed(words, sara, reza))).message!.id)
  const [from, second, third, to] = ids as [number, number, number, number]
  // What a device claims to hold: a range of ids and how many it has within it. With the right
  // count nothing needs to be listed.
  const kept = [{ chat_id: chat, from, to, count: 4 }]
  expect((await reza.ask('POST /messages/compare', { kept })).differ).toEqual([])
  // From here the two see different things: second is gone for both and third for reza only, so he
  // has two of the four left and sara three.
  await sara.emit('message:delete', { id: second, for_everyone: true })
  await reza.emit('message:delete', { id: third })
  const hamid = await Someone.called('hamid')
  const differ = async (who: Someone): Promise<unknown> =>
    (await who.ask<{ differ: { ids: number[] }[] }>('POST /messages/compare', { kept })).differ.map(one => one.ids)
  // With a count of 2 reza is up to date and hears nothing; with 4 he gets the two ids that
  // remain. hamid is no member, so he learns only that the chat is over for him, and no ids.
  expect([
    await reza.ask('POST /messages/compare', { kept: [{ ...kept[0], count: 2 }] }),
    await differ(reza),
    await differ(sara),
    await hamid.ask('POST /messages/compare', { kept }),
  ]).toEqual([
    { status: 200, me: reza.user.id, over: [], differ: [] },
    [[from, to]],
    [[from, third, to]],
    { status: 200, me: hamid.user.id, over: [chat], differ: [] },
  ])
  // The range from third to the end lies within the whole range, and such an overlap fails the
  // entire request.
  expect(
    (await reza.ask('POST /messages/compare', { kept: [{ ...kept[0], from: third }, ...kept] })).status,
    'nothing is looked at twice',
  ).toBe(400)
})

test("ticks turn when another member has received and read, never by one's own reading", async () => {
  const { id } = (await sara.send(chat, sealed('خواندی؟', sara, reza))).message!
  // The newest message as its sender sees it, fetched anew each time, because the ticks are part
  // of what the server answers.
  const mine = async (): Promise<Message> => (await sara.thread(chat)).at(-1)!
  // sara reads her own message, which must turn neither tick.
  await sara.emit('chat:read', { chat_id: chat, message_id: id })
  expect(await mine()).toMatchObject({ read: false, delivered: false })
  const delivered = sara.hears('message:delivered')
  // Receiving comes first and turns only one tick. upto equals the id here because this is the
  // newest message delivered.
  await reza.emit('chat:delivered', { chats: [{ chat_id: chat, message_id: id }] })
  expect(await delivered).toEqual({ id, chat_id: chat, upto: id })
  expect(await mine()).toMatchObject({ read: false, delivered: true })
  const read = sara.hears('chat:read')
  // A page that claims to have read the future has read what there is.
  await reza.emit('chat:read', { chat_id: chat, message_id: id + 1000 })
  // The claimed id + 1000 has been cut down to id before it is passed on, and the same id is kept
  // as the last one read.
  expect(await read).toEqual({ chat_id: chat, user_id: reza.user.id, message_id: id })
  expect(await mine()).toMatchObject({ read: true })
  expect(await reza.row(chat)).toMatchObject({ unread: 0, last_read_message_id: id })
})

test('reactions, votes and pins reach everybody, each vote marked for its voter only', async () => {
  // The poll tells the server only how many options there are and whether several may be chosen.
  const options = { n: 3, multiple: false }
  const { id } = (await sara.send(chat, { type: 'poll', poll: options, ...sealed('{}', sara, reza) })).message!
  // All three listeners stand before the first emit, and their order here is the order of the
  // expected answers below.
  const heard = [reza.hears('reaction:updated'), sara.hears('poll:updated'), reza.hears('poll:updated')]
  await sara.emit('reaction:set', { id, emoji: '❤️' })
  expect(await reza.emit('reaction:set', { id, emoji: 'بد' })).toEqual({ error: 'forbidden' })
  // Two options at once are refused in a poll of single choice, and the refused vote leaves no
  // trace: total_voters is 1 after the valid one.
  expect((await reza.emit('poll:vote', { message_id: id, option_ids: [1, 2] })).error).toBeTruthy()
  await reza.emit('poll:vote', { message_id: id, option_ids: [2] })
  // Option ids count from one, so the vote for 2 shows in the second entry. The same update
  // reaches sara with empty my_votes and reza with [2].
  expect(await Promise.all(heard)).toMatchObject([
    { reactions: [{ emoji: '❤️', user_id: sara.user.id }] },
    { poll: { my_votes: [], total_voters: 1, options: [{ votes: 0 }, { votes: 1 }, {}] } },
    { poll: { my_votes: [2] } },
  ])
  // A pin of scope 'me' stays out of sara's list. Pinning the same message again with 'both' is
  // what makes it global.
  await reza.emit('message:pin', { id, pinned: true, scope: 'me' })
  expect(await sara.ask(`GET /chats/${chat}/pins`)).toMatchObject({ messages: [] })
  await reza.emit('message:pin', { id, pinned: true, scope: 'both' })
  expect(await sara.ask(`GET /chats/${chat}/pins`)).toMatchObject({ messages: [{ id, is_global: true }] })
})

test('what was chosen without a network and comes late replaces nothing that the same person has chosen since', async () => {
  const options = { n: 3, multiple: false }
  // An hour ago, in seconds, since made_at speaks of a choice made earlier. The second round lies
  // another 600 seconds back.
  const noon = Math.floor(Date.now() / 1000) - 3600
  const { id } = (await sara.send(chat, { type: 'poll', poll: options, ...sealed('{}', sara, reza) })).message!
  const words = (await sara.send(chat, sealed('first', sara, reza))).message!.id
  // The newer choices are sent first and the older ones second, so a server that went by arrival
  // would end up with option 1, the thumb and 'old'.
  for (const [made_at, option, emoji, text] of [
    [noon, 2, '❤️', 'new'],
    [noon - 600, 1, '👍', 'old'],
  ] as const) {
    await sara.emit('poll:vote', { message_id: id, option_ids: [option], made_at })
    await sara.emit('reaction:set', { id, emoji, made_at })
    await sara.emit('message:edit', { id: words, ...sealed(text, sara, reza), made_at })
  }
  const { messages } = await sara.ask<{ messages: unknown[] }>(`GET /chats/${chat}/messages`)
  // The last two messages are the poll and then the words, in the order they were sent above.
  expect(messages.slice(-2)).toMatchObject([
    { poll: { my_votes: [2] }, reactions: [{ emoji: '❤️' }] },
    { text: sealed('new', sara, reza).body },
  ])
})

test('forwarded words stay those of their writer', async () => {
  const { id } = (await reza.send(chat, sealed('رضا', sara, reza))).message!
  // Only the id of the source is given. The name in forward_from is reza's, although sara sends
  // the copy.
  const copy = (await sara.send(chat, { ...sealed('رضا', sara, reza), forward_src_id: id })).message!
  expect(copy.forward_from).toBe('reza')
  // Whoever reads it decides, not who passed it on.
  privacy.choices[reza.user.id] = { forward_visibility: 'nobody' }
  const named = async (who: Someone): Promise<unknown> => (await who.thread(chat)).at(-1)!.forward_from
  // The name is worked out at each reading: after the change sara gets the words for 'a user',
  // even for a copy made earlier, while the writer still sees his own name.
  expect([await named(sara), await named(reza)]).toEqual(['یک کاربر', 'reza'])
  delete privacy.choices[reza.user.id]
  // A forwarded copy can't be edited even by the one who sent it, or other words would stand under
  // reza's name.
  expect((await sara.emit('message:edit', { id: copy.id, ...sealed('x', sara, reza) })).error).toContain(
    'قابل ویرایش نیست',
  )
  expect((await sara.thread(chat)).at(-1)).toMatchObject({ id: copy.id, text: copy.text })
})

test('too many messages and slow mode each say how long to wait; managers are not slowed down', async () => {
  const group = (await sara.makes('group', 'slow', reza)).id
  await sara.ask(`PATCH /chats/${group}/settings`, { slowmode: 30 })
  const say = (who: Someone): ReturnType<Someone['send']> => who.send(group, sealed('x', sara, reza))
  expect(await say(reza)).toHaveProperty('message')
  // A little time may pass between the two sends, so any wait above 25 and up to 30 seconds is
  // right.
  expect(await say(reza)).toMatchObject({
    code: 'slowmode',
    retry_after: expect.toSatisfy((wait: number) => wait > 25 && wait <= 30) as number,
  })
  // Moves the server's clock on by the whole slow mode, so the test need not wait for it.
  await ask('POST /_control/clock', { body: { ms: 30_000 } })
  expect(await say(reza)).toHaveProperty('message')
  await ask('POST /_control/settings', { body: { messages_per_10_seconds: '3' } })
  // sara made the group, and three of her messages pass at once despite slow mode. The fourth
  // meets the limit of three in ten seconds, which holds for managers too.
  const answers = await Promise.all([1, 2, 3, 4].map(() => say(sara)))
  expect(answers.map(answer => answer.code)).toEqual([undefined, undefined, undefined, 'rate'])
  await ask('POST /_control/clock', { body: { ms: 10_000 } })
  expect(await say(sara)).toHaveProperty('message')
  // Raised again, or the many sends of later tests would run into the limit of three.
  await ask('POST /_control/settings', { body: { messages_per_10_seconds: '40' } })
})

test('a push shows the words only to the device that can open them, and leaves muted chats alone', async () => {
  // Once reza counts as away, his messages come to him as a push.
  await ask('POST /presence/away', { as: reza, body: { sid: '' } })
  interface Push {
    user_id: number
    payload: Record<string, unknown>
  }
  const pushes = async (): Promise<Push[]> =>
    (await ask<{ pushes: Push[] }>('GET /_control/pushes')).body.pushes.filter(push => push.user_id === reza.user.id)
  const { text } = (await sara.send(chat, sealed('برای رضا', sara, reza))).message!
  // An exact match, so nothing else may ride along. The visible body is a general phrase, and the
  // sealed words travel in eb with reza's key in ek.
  expect((await pushes()).at(-1)!.payload).toEqual({
    chat_id: chat,
    message_id: expect.any(Number) as number,
    to: reza.user.id,
    title: 'sara',
    body: 'پیام جدید',
    e: true,
    eb: text,
    ek: WRAPPED,
  })
  const before = (await pushes()).length
  await reza.ask(`POST /chats/${chat}/mute`, { until: 'forever' })
  await sara.send(chat, sealed('x', sara, reza))
  // The message itself still arrives in the chat; only the number of pushes stays as it was before
  // muting.
  expect(await pushes()).toHaveLength(before)
  expect(await reza.row(chat)).toMatchObject({ muted: true })
})

test('what was read or deleted takes its notice from a device on which no page runs', async () => {
  const away = await Someone.called('away')
  const id = await sara.chatWith(away)
  await ask('POST /presence/away', { as: away, body: { sid: '' } })
  // A second login gives the same person another session. The web subscription belongs to it,
  // while the other token is registered under the first.
  const phone = await ask<Newcomer>('POST /login', { body: { username: 'away', password: 'correct horse 12' } })
  const subscription = {
    endpoint: 'https://push.example/phone',
    expirationTime: null,
    keys: { p256dh: 'x', auth: 'y' },
  }
  await ask('POST /push/subscribe', { as: phone.body, body: { subscription } })
  await ask('POST /push/fcm/register', { as: away, body: { token: 'here', device: 'android' } })
  const last = async (): Promise<unknown> =>
    (await ask<{ pushes: unknown[] }>('GET /_control/pushes')).body.pushes.at(-1)
  const send = async (): Promise<number> => (await sara.send(id, sealed('رمزم', sara, away))).message!.id
  // The notice goes to the web subscription alone: the fcm count is 0 although a token is
  // registered above.
  const takenBack = (over: string, message_id: number): object => ({
    user_id: away.user.id,
    payload: { over, call_end: 'over', chat_id: id, message_id },
    devices: { web: 1, fcm: 0 },
  })

  const read = await send()
  await away.emit('chat:read', { chat_id: id, message_id: read })
  expect(await last()).toEqual(takenBack('read', read))
  const deleted = await send()
  await sara.emit('message:delete', { id: deleted, for_everyone: true })
  expect(await last()).toEqual(takenBack('deleted', deleted))
  // Of what nobody was told, nothing is taken back.
  await away.emit('chat:read', { chat_id: id, message_id: deleted })
  // The last push is still the one about the deletion, so the late reading has added none.
  expect(await last()).toEqual(takenBack('deleted', deleted))
})

// Each row gives the words for the title, what is to be told, and optionally what happens before
// the person leaves. Only the length of the second entry matters to the check: one push or none.
test.each<[string, string[], ((one: Someone, chat_id: number, message_id: number) => unknown)?]>([
  ['never got to a page in front', ['newest']],
  ['got there', [], (one, _, message_id) => one.emit('message:delivered', { message_id })],
  ['was read elsewhere', [], (one, chat_id, message_id) => one.emit('chat:read', { chat_id, message_id })],
  ['was deleted', [], (_, _chat, id) => sara.emit('message:delete', { id, for_everyone: true })],
])(
  'once somebody leaves or their line has died, they are told of a message that %s: %j',
  async (_, told, meanwhile) => {
    // Every row runs for both ways of going, a page that says it leaves and a line that is cut.
    for (const leave of ['POST /presence/away', 'POST /_control/cut']) {
      // Four rows times two ways need eight accounts, and a random name keeps them apart.
      const one = await Someone.called(`one${Math.random().toString(36).slice(2, 10)}`)
      const chat = await sara.chatWith(one)
      await sara.send(chat, sealed('older', sara, one))
      const { id } = (await sara.send(chat, sealed('newest', sara, one))).message!
      await meanwhile?.(one, chat, id)
      const pushed = async (): Promise<unknown[]> => {
        const { pushes } = (
          await ask<{ pushes: { user_id: number; payload: Record<string, unknown> }[] }>('GET /_control/pushes')
        ).body
        return pushes.filter(({ user_id }) => user_id === one.user.id).map(({ payload }) => payload.message_id)
      }
      // While the line stands nothing is pushed, whatever happened to the message.
      expect(await pushed()).toEqual([])
      // For a cut the listener must stand before the line goes. In the other case this is false,
      // and awaiting it does nothing.
      const gone = leave.includes('cut') && one.hears('disconnect')
      await ask(leave, { as: one, body: leave.includes('cut') ? { user_id: one.user.id } : { sid: '' } })
      await gone
      // At most the newest message is told of; 'older' never gets a push of its own.
      expect(await pushed()).toEqual(told.map(() => id))
    }
  },
)
