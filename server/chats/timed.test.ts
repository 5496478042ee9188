// @vitest-environment node
import { beforeAll, expect, test } from 'vitest'
import type { Chat } from '../../src/chats/types'
import type { Message } from '../../src/conversation/types'
import { sealed, Someone, WRAPPED } from './chat.fixture'
import '.'
import { ask, restart, trialServer } from '../ground/trial'

trialServer()

let sara: Someone, reza: Someone, chat: number
beforeAll(async () => {
  ;[sara, reza] = await Promise.all([Someone.called('sara'), Someone.called('reza')])
  chat = await sara.chatWith(reza)
})
const pass = (seconds: number): Promise<unknown> => ask('POST /_control/clock', { body: { ms: seconds * 1000 } })
const now = async (): Promise<number> => Math.floor((await ask<{ now: number }>('GET /_control/clock')).body.now / 1000)

async function photo(to: number, view_ttl: number, ...readers: Someone[]): Promise<number> {
  const form = new FormData()
  form.append('file', new File(['bytes'], 'file'))
  const { file_path } = await sara.ask<{ file_path: string }>('POST /upload', form)
  return (await sara.send(to, { type: 'image', file_path, view_ttl, ...sealed('{}', sara, ...readers) })).message!.id
}

test('a one-time photo opens once, tells its sender, and burns by itself when its viewer never closes', async () => {
  const id = await photo(chat, 5, reza)
  expect((await sara.ask(`POST /messages/${id}/open`)).status).toBe(400)
  const opened = sara.hears('message:opened')
  expect(await reza.ask(`POST /messages/${id}/open`)).toMatchObject({ ttl: 5 })
  expect(await opened).toMatchObject({ id })
  expect((await reza.ask(`POST /messages/${id}/open`)).status).toBe(410)
  expect((await sara.thread(chat)).at(-1)).toMatchObject({ id, viewed_at: expect.any(Number) as number })
  const burned = sara.hears('message:burned')
  await pass(15)
  expect(await burned).toEqual({ id })
  expect((await sara.thread(chat)).some(message => message.id === id)).toBe(false)
})

test('a chat that was silenced for a while is so on all devices of one’s own, and sounds again on all', async () => {
  const silent = sara.hears('chat:updated')
  await sara.ask(`POST /chats/${chat}/mute`, { until: (await now()) + 3600 })
  expect(await silent).toEqual({ chat_id: chat, muted: true })
  const over = sara.hears('chat:updated')
  await pass(3601)
  expect(await over).toEqual({ chat_id: chat, muted: false })
})

test('in a group it burns for each reader, and for everybody after the last', async () => {
  const mina = await Someone.called('mina')
  const group = (await sara.makes('group', 'گروه', reza, mina)).id
  const id = await photo(group, -1, reza, mina)
  const there = async (who: Someone): Promise<boolean> => (await who.thread(group)).some(message => message.id === id)
  await reza.ask(`POST /messages/${id}/burn`)
  expect([await there(reza), await there(mina), await there(sara)]).toEqual([false, true, true])
  await mina.ask(`POST /messages/${id}/burn`)
  expect(await there(sara)).toBe(false)
})

test('a self-destructing text and a scheduled one keep their time over a restart', async () => {
  const { id } = (await sara.send(chat, { ttl: 60, ...sealed('یک دقیقه', sara, reza) })).message!
  expect(
    (await sara.ask(`POST /chats/${chat}/scheduled`, { ...sealed('زود', sara, reza), send_at: await now() })).status,
  ).toBe(400)
  const reply_to = (await reza.send(chat, sealed('می‌آیی؟', sara, reza))).message!.id
  await sara.ask(`POST /chats/${chat}/scheduled`, {
    ...sealed('فردا', sara, reza),
    send_at: (await now()) + 3600,
    reply_to,
  })
  await restart()
  ;[sara, reza] = await Promise.all([sara.reconnected(), reza.reconnected()])
  expect(await sara.ask(`GET /chats/${chat}/scheduled`)).toMatchObject({
    scheduled: [{ enc: 1, enc_key: expect.any(String) as string }],
  })
  const deleted = reza.hears('message:deleted')
  await pass(60)
  expect(await deleted).toEqual({ id, chat_id: chat })
  const arrives = reza.hears('message:new')
  await pass(3600)
  expect(await arrives).toMatchObject({ message: { sender_id: sara.user.id, text: sealed('فردا').body, reply_to } })
})

test('asked for again under one name it is one message with the latest words and time, and once sent it is done; only its writer sees or deletes it', async () => {
  const schedule = async (words: string, after: number): Promise<number> =>
    (
      await sara.ask(`POST /chats/${chat}/scheduled`, {
        ...sealed(words, sara, reza),
        send_at: (await now()) + after,
        cid: 'one name',
      })
    ).status
  const waiting = async (who: Someone): Promise<{ id: number }[]> =>
    (await who.ask<{ scheduled: { id: number }[] }>(`GET /chats/${chat}/scheduled`)).scheduled
  for (const [words, after] of [
    ['اول', 60],
    ['دوم', 120],
  ] as const)
    expect(await schedule(words, after)).toBe(204)
  const [one, ...others] = await waiting(sara)
  expect([others, await waiting(reza), (await reza.ask(`DELETE /scheduled/${one!.id}`)).status]).toEqual([[], [], 404])
  const before = (await reza.thread(chat)).length
  await pass(60)
  expect((await reza.thread(chat)).length).toBe(before)
  sara.link.disconnect()
  const arrives = reza.hears('message:new')
  await pass(61)
  expect(await arrives).toMatchObject({ message: { text: sealed('دوم').body } })
  sara = await sara.reconnected()
  expect([await schedule('دوم', 120), await waiting(sara), (await reza.thread(chat)).length]).toEqual([
    204,
    [],
    before + 1,
  ])
})

test('a scheduled message that may no longer go says why, and its words come back to their writer alone', async () => {
  await sara.ask(`POST /chats/${chat}/scheduled`, { ...sealed('x', sara, reza), send_at: (await now()) + 60 })
  await reza.ask('POST /blocks', { user_id: sara.user.id })
  const failed = sara.hears('scheduled:failed')
  const back = sara.hears<{ message: Message }>('message:new')
  await pass(60)
  expect(await failed).toEqual({
    chat_id: chat,
    error: 'این کاربر پیام‌هایت را نمی‌پذیرد — متنش در «پیام‌های ذخیره‌شده» است',
  })
  const { message } = await back
  expect(message).toMatchObject({ text: sealed('x').body, enc: 1, enc_key: WRAPPED })
  const { chats } = await sara.ask<{ chats: Chat[] }>('GET /chats')
  expect(chats.find(({ id }) => id === message.chat_id)?.type).toBe('saved')
})
