// @vitest-environment node
import { beforeAll, expect, test } from 'vitest'
import { KG } from '../../src/accounts/keys/key-guard'
import { mintIdentity } from '../../src/accounts/keys/identity-key'
import { kidOf } from '../../src/accounts/keys/public-keys'
import { sealed, Someone, WRAPPED } from './chat.fixture'
import '.'
import { ask, PASSWORD, trialServer } from '../ground/trial'

trialServer()

let sara: Someone, reza: Someone, stranger: Someone, chat: number, pub: string, authProof: string, kek: CryptoKey
beforeAll(async () => {
  ;[sara, reza, stranger] = (await Promise.all(['sara', 'reza', 'stranger'].map(name => Someone.called(name)))) as [
    Someone,
    Someone,
    Someone,
  ]
  chat = await sara.chatWith(reza)
  pub = (await mintIdentity()).pub
  await reza.ask('POST /e2ee/keys', { pub })
  ;({ authProof, kek } = await KG.fromPassword(
    PASSWORD,
    (await ask<{ salt: string }>('GET /auth/params?u=reza')).body.salt,
  ))
  await reza.ask('POST /auth/upgrade', { auth: authProof, wrapped: '' })
})

test("a chat's keys are for its members, and somebody without a key is not among them", async () => {
  expect(await sara.ask(`GET /e2ee/chat/${chat}/keys`)).toEqual({ status: 200, keys: [{ user_id: reza.user.id, pub }] })
  expect((await stranger.ask(`GET /e2ee/chat/${chat}/keys`)).status).toBe(404)
})

test("what a reader can't open is sealed again by its sender, for three days and for its readers only", async () => {
  const old = (await sara.send(chat, sealed('کهنه', sara, reza))).message!
  await ask('POST /_control/clock', { body: { ms: 3 * 86_400_000 + 2000 } })
  const { id } = (await sara.send(chat, sealed('تازه', sara, reza))).message!
  const asked = sara.hears('e2ee:retry')
  await stranger.ask('POST /e2ee/retry', { ids: [id] })
  await reza.ask('POST /e2ee/retry', { ids: [old.id, id, 999_999] })
  await asked
  const items = async (): Promise<unknown> => (await sara.ask<{ items: unknown }>('GET /e2ee/retry')).items
  expect(await items()).toEqual([
    { message_id: id, user_id: reza.user.id, pub, own: WRAPPED, created_at: expect.any(Number) as number },
  ])

  const payload = WRAPPED.replace('AAAA', 'BBBB')
  const item = { message_id: id, user_id: reza.user.id, payload, kid: await kidOf(pub) }
  const rekeyed = reza.hears('e2ee:rekeyed')
  await stranger.ask('POST /e2ee/rewrap', { items: [item] })
  await sara.ask('POST /e2ee/rewrap', { items: [{ ...item, kid: 'an older key' }] })
  expect(await items()).toHaveLength(1)
  await sara.ask('POST /e2ee/rewrap', { items: [item] })
  expect(await rekeyed).toEqual({ id, chat_id: chat, enc_key: payload })
  expect(await items()).toEqual([])
  expect((await reza.thread(chat)).at(-1)!.enc_key).toBe(payload)
})

test("a newcomer's first key is told to the people of their group, who didn't seal for them until then; nothing is written there", async () => {
  const newcomer = await Someone.called('newcomer')
  const group = await sara.makes('group', 'دوستان', newcomer)
  const told = sara.hears('e2ee:key-changed')
  const lines = (await sara.thread(group.id)).length
  await newcomer.ask('POST /e2ee/keys', { pub })
  expect(await told).toEqual({ user_id: newcomer.user.id })
  expect(await sara.thread(group.id)).toHaveLength(lines)
})

test('who has come into a group since a message was sealed, or had no key yet, gets one from its sender; older messages stay closed to them', async () => {
  const late = await Someone.called('late')
  const group = (await sara.makes('group', 'کوه', reza)).id
  const { now } = (await ask<{ now: number }>('GET /_control/clock')).body
  await sara.send(group, sealed('پیش از او', sara, reza))
  await sara.ask(`POST /chats/${group}/scheduled`, {
    ...sealed('فردا', sara, reza),
    send_at: Math.floor(now / 1000) + 60,
  })
  await sara.ask(`POST /chats/${group}/members`, { user_id: late.user.id })
  const { id } = (await sara.send(group, sealed('الان', sara, reza))).message!
  const waiting = async (): Promise<number[]> =>
    (await sara.ask<{ items: { message_id: number; user_id: number }[] }>('GET /e2ee/retry')).items
      .filter(({ user_id }) => user_id === late.user.id)
      .map(item => item.message_id)
  expect(await waiting()).toEqual([])
  const first = sara.hears('e2ee:retry')
  await late.ask('POST /e2ee/keys', { pub: (await mintIdentity()).pub })
  await first
  expect(await waiting()).toEqual([id])

  const arrives = late.hears<{ message: { id: number } }>('message:new')
  const asked = sara.hears('e2ee:retry')
  await ask('POST /_control/clock', { body: { ms: 60_000 } })
  await asked
  expect(await waiting()).toEqual([id, (await arrives).message.id])
})

test('a new key is told to the people of the same chats alone, and written there; what still goes to the old one is asked for again', async () => {
  const fresh = await mintIdentity()
  const heard: string[] = []
  stranger.link.onAny(event => heard.push(event as string))
  const told = Promise.all([sara, reza].map(person => person.hears('e2ee:key-changed')))
  await reza.ask('POST /e2ee/rotate', { auth: authProof, pub: fresh.pub, priv_v2: await KG.wrap(kek, fresh.jwk) })
  expect(await told).toEqual([{ user_id: reza.user.id }, { user_id: reza.user.id }])
  expect(JSON.parse((await sara.thread(chat)).at(-1)!.text)).toMatchObject({ k: 'keychange', an: 'reza' })

  const asked = sara.hears('e2ee:retry')
  const envelope = sealed('به کلیدِ پیشین', sara, reza)
  await sara.send(chat, { ...envelope, keys: envelope.keys.map(key => ({ ...key, kid: 'an older key' })) })
  await asked
  expect(heard).toEqual([])
})
