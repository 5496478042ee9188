import { beforeEach, expect, test, vi } from 'vitest'
import { app } from '../../core/app'
import { learnClock } from '../../core/clock'
import { offWipe } from '../../core/net/offline'
import { S } from '../../core/state'
import { group, keyRoutes, me, threadOf } from '../chat.fixture'
import { E2EE } from '../keys/e2ee'
import { e2eeEditText, e2eeForward } from './edit'
import { outboxFlush } from './outbox'
import { outboxAll } from './outbox-list'
import { renderPendingBubbles } from './pending-bubbles'
import { e2eeDecryptMessages } from '../sealing/open'
import { fakeServer } from '../keys/server.fixture'
import vectors from '../keys/vectors.json'
import type { Chat } from '../../chats/types'
import type { Message } from '../../conversation/types'
import type { SendAck, SendPayload } from '../types'
import { play } from '../../../tests/helpers/others'

const { identity } = vectors
const channel = { id: 4, type: 'channel' } as Chat
const secret = { id: 5, type: 'private', secret: 1 } as Chat
const TH = 'data:image/jpeg;base64,abc='
const photo = {
  id: 9,
  chat_id: 3,
  type: 'image',
  text: 'غروب',
  file_path: 'blob:opened',
  file_name: 'a.jpg',
  file_size: 7,
  w: 4,
  h: 3,
  thumb: TH,
  _enc: true,
  _dec: true,
  _encFile: { fk: 'k', fiv: 'v' },
  _cipherFile: '/uploads/x',
} as Message
const text = { id: 8, chat_id: 3, type: 'text', text: 'سلام', _enc: true, _dec: true } as Message

const emitted: SendPayload[] = []
let answers: SendAck[] = []
const toastText = (): string => document.querySelector('.toast')?.textContent ?? ''

/** What a reader's device makes of it. */
async function opened({ body, keys, ...rest }: SendPayload): Promise<Message> {
  const message = { ...rest, enc: 1, text: body, enc_key: keys![0]!.payload } as unknown as Message
  await e2eeDecryptMessages([message])
  return message
}

beforeEach(async () => {
  document.querySelector('.toast')?.remove()
  document.body.append(Object.assign(document.createElement('div'), { id: 'messages' }))
  await offWipe(me.id)
  emitted.length = 0
  answers = []
  app.previewText = () => 'عکس'
  await E2EE.reset()
  await E2EE.adoptPriv(identity.jwk, identity.pub, me.id)
  Object.assign(S, {
    me,
    e2eeReady: true,
    messages: [],
    chats: [group, channel, secret],
    secret: new Map(),
    socket: { connected: true },
  })
  app.emitAck = (async (_: string, payload: SendPayload) => {
    emitted.push(payload)
    return answers.shift() ?? {}
  }) as typeof app.emitAck
  fakeServer(keyRoutes)
})

test('a new caption leaves the picture openable; one without its key here stays as it is', async () => {
  expect(await e2eeEditText(group, photo, 'طلوع')).toBe(true)
  expect(await opened({ ...emitted[0]!, type: 'image', file_path: '/uploads/x' })).toMatchObject({
    id: 9,
    text: 'طلوع',
    file_name: 'a.jpg',
    w: 4,
    h: 3,
    thumb: TH,
    _encFile: photo._encFile,
  })
  const openGif = { id: 9, chat_id: 3, type: 'image', text: '', file_path: '/gifs/hello.svg' } as Message
  for (const keyless of [{ ...photo, _encFile: null }, openGif])
    expect([await e2eeEditText(group, keyless, 'x'), toastText(), emitted.length]).toEqual([
      false,
      'توضیحِ این فایل روی این دستگاه قابل ویرایش نیست',
      1,
    ])
})

test('a refused edit says so, and the message says again what it said', async () => {
  S.messages = [{ ...text }]
  // Its new words still stand in the field.
  S.editMsg = S.messages[0]!
  answers = [{ error: 'خیلی دیر است' }, { error: 'x' }]
  expect([await e2eeEditText(group, S.messages[0]!, 'x'), toastText(), S.messages[0]!.text]).toEqual([
    false,
    'خیلی دیر است',
    'سلام',
  ])
  expect([await e2eeEditText(group, S.messages[0]!, 'x'), toastText(), await outboxAll()]).toEqual([
    false,
    'ویرایش نشد',
    [],
  ])
  S.editMsg = null
})

test.each([
  [{}, 1],
  [{ expires_at: 9 }, 0],
])(
  'the words of an edit that is refused once the link is back stay as a message of their own, unless it had destroyed itself: %j',
  async (fields, left) => {
    play(app, { ...threadOf(S), scrollToBottom: vi.fn() })
    Object.assign(S, { messages: [{ ...text, ...fields }], activeChat: group, socket: { connected: false } })
    await e2eeEditText(group, S.messages[0]!, 'درود')
    Object.assign(S, { socket: { connected: true } })
    answers = [{ error: 'پیام پیدا نشد' }]
    await outboxFlush()
    await vi.waitFor(async () => expect((await outboxAll()).filter(({ edits }) => !edits)).toHaveLength(left))
    if (!left) return expect(await outboxAll()).toEqual([])
    expect(await outboxAll()).toMatchObject([{ preview: 'درود', failed: 'پیام پیدا نشد', payload: { type: 'text' } }])
    await vi.waitFor(() =>
      expect(S.messages).toMatchObject([
        { id: 8, text: 'سلام' },
        { text: 'درود', failed: 'پیام پیدا نشد' },
      ]),
    )
  },
)

test('an edit without a network waits on the device, is shown at once and goes sealed; the newest one wins', async () => {
  Object.assign(S, { messages: [{ ...text }], activeChat: group, socket: { connected: false } })
  expect(await e2eeEditText(group, S.messages[0]!, 'درود')).toBe(true)
  await vi.waitFor(() => expect(S.messages[0]!.text).toBe('درود'))
  expect(await e2eeEditText(group, S.messages[0]!, 'درودها')).toBe(true)
  expect(emitted).toEqual([])
  // As the thread is drawn after a restart.
  S.messages = [{ ...text }]
  await renderPendingBubbles()
  expect(S.messages).toMatchObject([{ id: 8, text: 'درودها', changing: true }])

  Object.assign(S, { socket: { connected: true } })
  await outboxFlush()
  expect([emitted.length, (await opened(emitted[0]!)).text, await outboxAll()]).toEqual([1, 'درودها', []])
})

test('an edit that waited while the phone’s clock was put right is newer than the one before it', async () => {
  const now = 1_800_000_000
  const phone = (time: number): void => void vi.setSystemTime(time * 1000)
  vi.useFakeTimers({ toFake: ['Date'] })
  phone(now - 10_800)
  learnClock(now)
  await e2eeEditText(channel, text, 'یک')
  S.socket!.connected = false
  phone(now - 10_800 + 600)
  await e2eeEditText(channel, text, 'دو')
  // With the network comes the right time.
  phone(now + 660)
  S.socket!.connected = true
  await outboxFlush()
  vi.useRealTimers()
  expect(emitted).toMatchObject([
    { text: 'یک', made_at: now },
    { text: 'دو', made_at: now + 600 },
  ])
})

test('an edit that was overruled by a newer one from another device leaves the screen to that one', async () => {
  Object.assign(S, { messages: [{ ...text }], activeChat: group, socket: { connected: false } })
  const newer = { ...text, text: 'تازه‌تر' }
  app.changed = async (_, change) => {
    if (change(newer) !== newer) S.messages = [newer]
  }
  await e2eeEditText(group, S.messages[0]!, 'درود')
  await vi.waitFor(() => expect(S.messages[0]!.text).toBe('درود'))
  Object.assign(S, { socket: { connected: true } })
  await outboxFlush()
  expect(S.messages).toEqual([newer])
})

test('a sealed message is sealed again for its new readers, its file staying where it is; the server copies an open one', async () => {
  for (const message of [photo, text, { ...text, _enc: false }]) expect(await e2eeForward(3, message)).toBe('')
  await outboxFlush()
  const [file, words, open] = emitted
  expect(file).toMatchObject({
    chat_id: 3,
    forward_src_id: 9,
    file_path: '/uploads/x',
    file_name: 'file',
    file_size: 7,
  })
  expect([(await opened(file!))._encFile, (await opened(words!)).text]).toEqual([photo._encFile, 'سلام'])
  expect(open).toEqual({ chat_id: 3, forward_of: 8, cid: expect.any(String) as string })
  expect(new Set(emitted.map(({ cid }) => cid)).size).toBe(3)
})

test.each<[string, Partial<Message>, number]>([
  ['فوروارد نشد', {}, 99],
  ['نظرسنجی قابل فوروارد نیست', { type: 'poll' }, 3],
  ['رسانهٔ یک‌بارمصرف قابل فوروارد نیست', { view_ttl: -1, _secret: true }, 3],
  ['پیامِ چتِ مخفی قابل فوروارد نیست', { _secret: true }, 3],
  ['در چتِ مخفی نمی‌توان پیام فوروارد کرد', {}, 5],
  ['این پیام به این گفتگو فوروارد نمی‌شود', {}, 4],
  ['فوروارد نشد', { _dec: false }, 3],
  ['فوروارد نشد', { type: 'image' }, 3],
])('"%s" for %j to chat %d', async (why, fields, target) => {
  expect([await e2eeForward(target, { ...text, ...fields }), emitted]).toEqual([why, []])
})

test('what is forwarded without a network, or on a dying one, waits on the device and goes on in its order, once', async () => {
  Object.assign(S, { socket: { connected: false } })
  for (const message of [photo, text]) expect(await e2eeForward(3, message)).toBe('')
  expect([(await outboxAll()).map(({ preview }) => preview), emitted]).toEqual([['عکس', 'سلام'], []])
  Object.assign(S, { socket: { connected: true } })
  answers = [{ error: 'offline' }]
  await outboxFlush()
  await outboxFlush()
  expect([
    emitted.map(({ forward_src_id }) => forward_src_id),
    new Set(emitted.map(({ cid }) => cid)).size,
    await outboxAll(),
  ]).toEqual([[9, 9, 8], 2, []])
})
