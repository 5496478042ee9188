// @vitest-environment node
import { beforeAll, expect, test } from 'vitest'
import { mintIdentity } from '../../src/accounts/keys/identity-key'
import { sealed, Someone } from './chat.fixture'
import '.'
import { ask, trialServer } from '../ground/trial'

trialServer()

let sara: Someone, reza: Someone, pubs: string[]
beforeAll(async () => {
  ;[sara, reza] = await Promise.all([Someone.called('sara'), Someone.called('reza')])
  pubs = await Promise.all([mintIdentity(), mintIdentity()].map(async key => (await key).pub))
})

const secret = (words: string): object => ({
  enc: 1,
  keys: [],
  body: JSON.stringify({ v: 1, iv: 'AAAA', ct: Buffer.from(words).toString('base64') }),
})

test('an invitation is answered once, carries texts of its own key only, and what was read destroys itself', async () => {
  const invited = reza.hears<{ id: number }>('secret:invite')
  const {
    chat: { id },
  } = await sara.ask<{ chat: { id: number } }>('POST /secret/create', { peer_id: reza.user.id, pub: pubs[0] })
  expect(await invited).toMatchObject({
    id,
    state: 'pending',
    peer_pub: pubs[0],
    initiator: false,
    peer: { display_name: 'sara' },
  })
  expect(await reza.ask('POST /secret/create', { peer_id: sara.user.id, pub: pubs[1] })).toMatchObject({
    existed: true,
    chat: { id },
  })
  expect((await sara.send(id, secret('x'))).error).toContain('پذیرفته نشده')
  expect((await sara.ask(`POST /secret/${id}/accept`, { pub: pubs[1] })).status).toBe(409)
  const ready = sara.hears('secret:ready')
  const elsewhere = reza.hears('secret:ready')
  await reza.ask(`POST /secret/${id}/accept`, { pub: pubs[1] })
  expect(await ready).toMatchObject({ my_pub: pubs[0], peer_pub: pubs[1], state: 'ready' })
  expect(await elsewhere, 'their other devices hear of it too').toMatchObject({ id, state: 'ready', initiator: false })
  expect((await reza.ask(`POST /secret/${id}/accept`, { pub: pubs[0] })).status).toBe(409)

  expect(await reza.ask(`POST /secret/${id}/accept`, { pub: pubs[1] }), 'the same device asks again').toMatchObject({
    status: 200,
    chat: { state: 'ready' },
  })
  const stranger = await Someone.called('mina')
  for (const act of ['accept', 'reject', 'ttl'])
    expect((await stranger.ask(`POST /secret/${id}/${act}`, { pub: pubs[1], ttl: 5 })).status).toBe(404)

  // The ordinary chat with the same person is another one.
  expect(await sara.chatWith(reza)).not.toBe(id)
  for (const wrong of [
    { text: 'plain' },
    sealed('x', sara, reza),
    { type: 'sticker', file_path: '/stickers/smile.svg' },
    { ...secret('x'), type: 'poll', poll: { n: 2 } },
  ]) {
    expect((await sara.send(id, wrong)).error).toBeTruthy()
  }
  await reza.ask(`POST /secret/${id}/ttl`, { ttl: 5 })
  const message = (await sara.send(id, secret('می‌سوزد'))).message!
  expect(
    (await reza.send(await sara.chatWith(reza), { ...sealed('x', sara, reza), forward_src_id: message.id })).error,
  ).toContain('چتِ مخفی')
  await ask('POST /_control/clock', { body: { ms: 60_000 } })
  expect(await sara.thread(id)).toMatchObject([{ burn_after: 5 }])
  const burned = sara.hears('secret:burned')
  await reza.emit('chat:read', { chat_id: id, message_id: message.id })
  await ask('POST /_control/clock', { body: { ms: 5000 } })
  expect(await burned).toEqual({ id, ids: [message.id] })
  expect(await sara.thread(id)).toEqual([])

  // One that was written ahead is no exception.
  const { now } = (await ask<{ now: number }>('GET /_control/clock')).body
  expect(
    (await sara.ask(`POST /chats/${id}/scheduled`, { ...secret('فردا'), send_at: Math.ceil(now / 1000) + 60 })).status,
  ).toBe(204)
  const arrives = reza.hears<{ message: { id: number } }>('message:new')
  await ask('POST /_control/clock', { body: { ms: 62_000 } })
  const burnedToo = sara.hears('secret:burned')
  const late = (await arrives).message.id
  await reza.emit('chat:read', { chat_id: id, message_id: late })
  await ask('POST /_control/clock', { body: { ms: 5000 } })
  expect(await burnedToo).toEqual({ id, ids: [late] })

  // A place and a person are words too.
  for (const type of ['location', 'contact'])
    expect((await sara.send(id, { ...secret('x'), type })).message).toMatchObject({ type, enc: 1 })

  const gone = reza.hears('secret:gone')
  const ownDevices = sara.hears('chat:removed')
  await sara.ask(`POST /secret/${id}/reject`)
  expect([await gone, await ownDevices]).toEqual([{ id }, { chat_id: id, reason: 'left' }])
  expect(await reza.ask('GET /secret')).toMatchObject({ chats: [] })
})
