import { beforeEach, expect, test, vi } from 'vitest'
import { app } from '../../core/app'
import { outside } from '../../core/i18n/lang'
import { S } from '../../core/state'
import { group, keyRoutes, me } from '../chat.fixture'
import { E2EE } from '../keys/e2ee'
import { e2eeRekeyed } from './heal'
import { E2EE_FAIL, E2EE_LOCK, e2eeDecryptMessages, e2eeQuoteText } from './open'
import { fakeServer } from '../keys/server.fixture'
import { SECRET } from '../secret/keys'
import vectors from '../keys/vectors.json'
import type { Message } from '../../conversation/types'

const { identity } = vectors
const TH = 'data:image/jpeg;base64,abc='
let nextId = 1

async function sealed(type: string, words: string, fields: object = {}, pub = identity.pub): Promise<Message> {
  const { body, keys } = await E2EE.encryptFor(words, [{ userId: me.id, pubKey: (await E2EE.importPubKey(pub))! }])
  return {
    id: nextId++,
    chat_id: 3,
    sender_id: 8,
    created_at: Date.now() / 1000,
    type,
    enc: 1,
    text: body,
    enc_key: keys[0]!.payload,
    ...fields,
  } as Message
}

beforeEach(async () => {
  localStorage.clear()
  await E2EE.reset()
  await E2EE.adoptPriv(identity.jwk, identity.pub, me.id)
  Object.assign(S, { me, e2eeReady: true, messages: [], activeChat: group, secret: new Map() })
  fakeServer(keyRoutes)
})

test('every kind of sealed message reads as its plain sister, and nothing that another device wrote is taken unchecked', async () => {
  const poll = {
    question: '۱',
    options: [
      { id: 1, text: '۱', votes: 0 },
      { id: 2, text: '۲', votes: 0 },
    ],
    my_votes: [],
    total_voters: 0,
    multiple: false,
  }
  const messages = [
    await sealed('text', '<b>سلام</b>'),
    await sealed(
      'image',
      JSON.stringify({ cap: 'غروب', name: '\u202Ea.jpg', w: 4, h: 3, th: TH, wf: '[1,2]', fk: 'k', fiv: 'v' }),
      { file_path: '/uploads/x', file_name: 'file' },
    ),
    await sealed(
      'image',
      JSON.stringify({ cap: { a: 1 }, name: 5, w: 'x', h: 3, th: 'https://spy.example/x.jpg', wf: '["a"]', fk: 'k' }),
      { file_path: '/uploads/y' },
    ),
    await sealed('file', 'not JSON'),
    await sealed('poll', JSON.stringify({ q: 'کجا؟', o: ['اینجا'] }), { poll }),
  ]
  expect(await e2eeDecryptMessages(messages)).toBe(messages)
  expect(messages).toMatchObject([
    { text: '<b>سلام</b>', _enc: true, _dec: true },
    {
      text: 'غروب',
      file_name: 'a.jpg',
      w: 4,
      h: 3,
      thumb: TH,
      waveform: '[1,2]',
      _encFile: { fk: 'k', fiv: 'v' },
      file_path: '/uploads/x',
      _cipherFile: '/uploads/x',
    },
    { text: '', thumb: undefined, waveform: undefined, _encFile: null },
    { text: '', _encFile: null, _dec: true },
    { text: '📊 کجا؟', poll: { question: 'کجا؟', options: [{ text: 'اینجا' }, { text: '۲' }] } },
  ])
  expect(messages[2]).not.toHaveProperty('w')
  // The device's record holds it, too, and that stays sealed.
  expect(poll).toMatchObject({ question: '۱', options: [{ text: '۱' }, { text: '۲' }] })
  expect(await e2eeDecryptMessages(undefined)).toBeUndefined()
})

test('no key here, the wrong key and a key that comes later are three things', async () => {
  const asked = fakeServer({ '/e2ee/retry': {} })
  const other = await E2EE.mintIdentity()
  const message = await sealed('text', 'سلام', { reply_type: 'text' })
  Object.assign(message, { reply_enc: 1, reply_text: message.text, reply_key: message.enc_key })
  const foreign = [
    await sealed('text', 'x', {}, other.pub),
    await sealed('text', 'x', {}, other.pub),
    await sealed('text', 'x', { created_at: Date.now() / 1000 - 4 * 86_400 }, other.pub),
  ]

  await E2EE.reset()
  S.e2eeReady = false
  await e2eeDecryptMessages([message])
  expect([message.text, message.reply_text]).toEqual([E2EE_LOCK, E2EE_LOCK])

  await E2EE.addOld(identity.jwk, me.id)
  await e2eeDecryptMessages([message])
  expect([message.text, message.reply_text], 'an older key opens messages, not quotes').toEqual(['سلام', E2EE_LOCK])

  await E2EE.adoptPriv(identity.jwk, identity.pub, me.id)
  S.e2eeReady = true
  await e2eeDecryptMessages([message, ...foreign])
  expect([message.text, message.reply_text, foreign[0]!.text]).toEqual(['سلام', 'سلام', E2EE_FAIL])
  const retries = (): typeof asked => asked.filter(({ path }) => path === '/e2ee/retry')
  await vi.waitFor(() => expect(retries()).toHaveLength(1), 2500)
  expect(
    (retries()[0]!.body.ids as number[]).toSorted((a, b) => a - b),
    'in one request, and only the recent ones',
  ).toEqual([foreign[0]!.id, foreign[1]!.id])
})

test('sealed again by its sender, a message gets its new key wherever it is kept', async () => {
  const [first, other] = [await sealed('text', 'دوباره'), await sealed('text', 'x')]
  let known = [first, other].map(message => ({ ...message, enc_key: 'old' }))
  app.changed = async (_, change) => {
    known = known.map(message => change(message) as typeof message)
  }
  await e2eeRekeyed({ id: first.id, chat_id: 3, enc_key: first.enc_key! })
  expect(known.map(({ enc_key }) => enc_key)).toEqual([first.enc_key, 'old'])
  await e2eeDecryptMessages(known)
  expect(known[0]!.text).toBe('دوباره')
})

test("what stands in place of a sealed text speaks the page's language", async () => {
  vi.spyOn(outside, 'words').mockImplementation(words => (words === E2EE_LOCK ? 'Can’t be opened here' : words))
  const message = await sealed('text', 'سلام')
  await E2EE.reset()
  S.e2eeReady = false
  await e2eeDecryptMessages([message])
  expect(message.text).toBe('Can’t be opened here')
})

test('a secret chat has its own key and no other way in', async () => {
  S.secret!.set(3, { id: 3, state: 'ready', ttl: 0, peer_pub: identity.pub })
  const ordinary = await sealed('text', 'x')
  await e2eeDecryptMessages([ordinary])
  expect([ordinary.text, ordinary._secretOk]).toEqual(['🔒 روی این دستگاه قابل خواندن نیست', false])
  await SECRET.makeKeys(3)
  const body = await SECRET.encrypt(3, identity.pub, 'راز')
  const message = {
    ...ordinary,
    _cipher: undefined,
    text: body,
    enc_key: undefined,
    reply_enc: 1,
    reply_text: body,
    reply_type: 'text',
  } as Message
  await e2eeDecryptMessages([message])
  expect([message.text, message._secretOk, message.reply_text]).toEqual(['راز', true, 'راز'])
})

test.each([
  [undefined, 'سلام', 'سلام'],
  ['contact', '{"name":"علی"}', '{"name":"علی"}'],
  ['poll', '{"q":"کجا؟"}', '📊 کجا؟'],
  ['poll', '{}', ''],
  ['image', '{"cap":"غروب"}', 'غروب'],
  ['image', '{}', ''],
  ['image', 'broken', ''],
])('a quote of a %s message with %s shows "%s"', (type, words, shown) => expect(e2eeQuoteText(type, words)).toBe(shown))
