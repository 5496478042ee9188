// @vitest-environment node
import type { Socket } from 'socket.io-client'
import { beforeEach, expect, test, vi } from 'vitest'
import { sealed, Someone } from '../chats/chat.fixture'
import '../chats'
import '.'
import { ask, connect, PASSWORD, restart, trialServer } from '../ground/trial'

trialServer()

interface Heard {
  event: string
  room?: string
  [field: string]: unknown
}

/** One page of somebody, and all it hears about calls. */
class Page {
  readonly heard: Heard[] = []
  private constructor(
    readonly who: Someone,
    readonly link: Socket,
    private readonly auth: object,
  ) {
    link.onAny((event: string, payload: object) => {
      if (event.startsWith('call:')) this.heard.push({ event: event.slice(5), ...payload })
    })
  }
  static async of(
    who: Someone,
    auth: object = { caps: ['gcall', 'mconn'], dev: `${who.user.id}-${Math.random()}`.slice(0, 10) },
  ): Promise<Page> {
    return new Page(who, await connect(who, auth as Record<string, unknown>), auth)
  }
  /** The same page after its connection broke. */
  back(): Promise<Page> {
    return Page.of(this.who, this.auth)
  }
  say<T = Record<string, unknown>>(event: string, payload: object = {}): Promise<T> {
    return this.link.timeout(5000).emitWithAck(`call:${event}`, payload) as Promise<T>
  }
  async hears(event: string): Promise<Heard> {
    await expect.poll(() => this.heard.some(one => one.event === event), { timeout: 5000 }).toBe(true)
    return this.heard.find(one => one.event === event)!
  }
  get events(): string[] {
    return this.heard.map(({ event }) => event)
  }
}

let count = 0
let people: Someone[]
let sara: Page
let reza: Page
let mina: Page
const clock = (ms: number): Promise<unknown> => ask('POST /_control/clock', { body: { ms } })
const id = (page: Page): number => page.who.user.id

beforeEach(async () => {
  count++
  people = await Promise.all(['sara', 'reza', 'mina'].map(name => Someone.called(`${name}${count}`)))
  await people[0]!.chatWith(people[1]!)
  await people[0]!.chatWith(people[2]!)
  ;[sara, reza, mina] = (await Promise.all(people.map(one => Page.of(one)))) as [Page, Page, Page]
})

async function inCall(caller: Page, callee: Page): Promise<string> {
  const { room } = await caller.say<{ room: string }>('invite', { to: id(callee), video: false })
  await callee.hears('incoming')
  await callee.say('accept', { to: id(caller), room })
  await caller.hears('accepted')
  return room
}

test('a ring is answered once, on one device; signals pass between members only', async () => {
  const second = await Page.of(reza.who)
  const { room } = await sara.say<{ room: string }>('invite', { to: id(reza), video: true })
  expect(await reza.hears('incoming')).toMatchObject({
    room,
    video: true,
    group: false,
    gcall: true,
    from: { id: id(sara) },
  })
  // An offer before the answer reaches nobody.
  await sara.say('signal', { to: id(reza), data: { sdp: 'early' } })
  await Promise.all([reza, second, reza].map(page => page.say('accept', { to: id(sara), room })))
  expect(await sara.hears('accepted')).toMatchObject({ room, from: id(reza), gcall: true })
  await second.hears('taken')
  expect((await second.hears('ended')).room).toBe(room)
  await mina.say('signal', { to: id(reza), data: { sdp: 'stranger' } })
  await second.say('signal', { to: id(sara), data: { sdp: 'another tab' } })
  await sara.say('signal', { to: id(reza), data: { sdp: 'offer', more: 1 } })
  expect(await reza.hears('signal')).toEqual({ event: 'signal', room, from: id(sara), data: { sdp: 'offer' } })
  await reza.say('end', { room })
  await sara.hears('ended')
  expect([sara.events, reza.events]).toEqual([
    ['accepted', 'ended'],
    ['incoming', 'signal'],
  ])
})

test("a call that nobody has made isn't found, whatever it is called", async () => {
  for (const event of ['accept', 'decline', 'add', 'end', 'resume']) {
    const { error } = await sara.say<{ error?: string }>(event, { to: id(reza), room: '__proto__', ringing: false })
    expect([undefined, 'not-in-call']).toContain(error)
  }
})

test('whom one may ring', async () => {
  const stranger = await Page.of(await Someone.called(`omid${count}`))
  expect(await stranger.say('invite', { to: id(reza), video: false })).toEqual({ error: 'forbidden' })
  expect(await sara.say('invite', { to: id(sara), video: false })).toEqual({ error: 'forbidden' })
  await reza.who.ask('POST /blocks', { user_id: id(sara) })
  expect(await sara.say('invite', { to: id(reza), video: false })).toEqual({ error: 'forbidden' })
  await reza.who.ask(`DELETE /blocks/${id(sara)}`)
  const room = await inCall(sara, reza)
  expect(await mina.say('invite', { to: id(sara), video: false })).toEqual({ error: 'busy' })
  expect(await (await Page.of(sara.who)).say('invite', { to: id(mina), video: false })).toEqual({ error: 'in-call' })
  for (const wrong of [
    { to: id(mina), room: 'x' },
    { to: id(reza), room },
  ])
    expect((await sara.say('add', wrong)).error).toBeTruthy()
  expect(await mina.say('add', { to: id(reza), room })).toEqual({ error: 'not-in-call' })
  expect((await mina.who.ask('POST /call/leave', { room })).status).toBe(204)
  expect(sara.events).toEqual(['accepted'])
})

test('a stranger gets through three times in two minutes, also into a group call; who was written to, each time', async () => {
  const rings = async (times: number): Promise<unknown> => {
    let last: { room?: string; error?: string } = {}
    while (times--) {
      last = await sara.say('invite', { to: id(reza), video: false })
      await sara.say('end', { room: last.room })
    }
    return last.error ?? 'rings'
  }
  expect([await rings(3), await rings(1)]).toEqual(['rings', 'forbidden'])
  const room = await inCall(sara, mina)
  expect(await sara.say('add', { to: id(reza), room })).toEqual({ error: 'forbidden' })
  await sara.say('end', { room })
  await clock(120_000)
  // Rings that are answered don't count.
  for (let call = 0; call < 4; call++) await sara.say('end', { room: await inCall(sara, reza) })
  expect(await rings(1)).toBe('rings')
  await reza.who.send(await reza.who.chatWith(sara.who), sealed('سلام', reza.who, sara.who))
  expect(await rings(5)).toBe('rings')
})

test('two who dial each other: one ring is left, and asking for it brings it again', async () => {
  const answers = await Promise.all([
    sara.say('invite', { to: id(reza), video: false }),
    reza.say('invite', { to: id(sara), video: false }),
  ])
  expect(answers.map(answer => answer.error ?? 'rings')).toEqual(expect.arrayContaining(['ringing', 'rings']))
  const [caller, rung] = answers[0]!.error ? [reza, sara] : [sara, reza]
  await rung.hears('incoming')
  await rung.say('sync')
  await expect.poll(() => rung.events).toEqual(['incoming', 'incoming'])
  await rung.say('decline', { to: id(caller), room: rung.heard[0]!.room })
  expect(await caller.hears('declined')).toBeTruthy()
  expect(await caller.say('invite', { to: id(rung), video: false }), 'nothing is left of it').toMatchObject({
    offline: false,
  })
})

test('an unanswered ring ends by itself; the phone that sleeps is woken, and told that it missed a call', async () => {
  const sleeper = await Someone.called(`ali${count}`)
  await sara.who.chatWith(sleeper)
  sleeper.link.disconnect()
  await expect
    .poll(async () => (await sara.who.ask<{ online: number[] }>('GET /online')).online.includes(sleeper.user.id))
    .toBe(false)
  expect(await sara.say('invite', { to: sleeper.user.id, video: false })).toMatchObject({ offline: true })
  await clock(50_000)
  await sara.hears('ended')
  const { pushes } = (await ask<{ pushes: { user_id: number; payload: object }[] }>('GET /_control/pushes')).body
  expect(pushes.filter(one => one.user_id === sleeper.user.id).map(one => one.payload)).toMatchObject([
    { call: true, from_id: id(sara) },
    { call_end: 'missed', chat_id: await sara.who.chatWith(sleeper) },
  ])
})

test('a third person joins; who stays behind alone is not left in a call', async () => {
  const room = await inCall(sara, reza)
  expect(await sara.say('add', { to: id(mina), room })).toMatchObject({ user: { id: id(mina) } })
  expect(await mina.hears('incoming')).toMatchObject({
    group: true,
    members: expect.arrayContaining([
      expect.objectContaining({ id: id(sara) }),
      expect.objectContaining({ id: id(reza) }),
    ]),
  })
  expect(await reza.hears('ringing')).toMatchObject({ user: { id: id(mina) } })
  await mina.say('accept', { to: id(sara), room })
  expect(await mina.hears('joined')).toMatchObject({
    members: expect.arrayContaining([
      expect.objectContaining({ id: id(sara), cam: true, vid: false }),
      expect.objectContaining({ id: id(reza) }),
    ]),
    ringing: [],
  })
  await reza.hears('member-joined')
  await sara.say('end', { room })
  expect(await reza.hears('member-left')).toMatchObject({ user: id(sara) })
  expect(reza.events).not.toContain('ended')
  await mina.say('end', { room })
  await reza.hears('ended')
})

test('a call outlives a broken link and a restart; only the same page gets its place back', async () => {
  const room = await inCall(sara, reza)
  sara.link.disconnect()
  expect(await reza.hears('member-away')).toMatchObject({ user: id(sara) })
  const other = await Page.of(sara.who)
  await other.say('sync')
  expect(await other.say('resume', { room, ringing: false })).toMatchObject({ gone: true, elsewhere: true })
  const again = await sara.back()
  await again.say('signal', { to: id(reza), data: { sdp: 'too soon' } })
  expect(await again.say('resume', { room, ringing: false })).toMatchObject({
    room,
    stillRinging: false,
    members: [{ id: id(reza), away: false }],
  })
  await reza.hears('member-back')
  expect(reza.events).toEqual(['incoming', 'member-away', 'member-back'])

  await restart()
  const [one, two] = await Promise.all([again.back(), reza.back()])
  expect(await one.say('resume', { room, ringing: false })).toMatchObject({ members: [{ id: id(reza), away: true }] })
  await two.say('resume', { room, ringing: false })
  // What was said on the link that died arrives late, and still ends the call.
  const late = await one.back()
  await late.say('end', { room, sid: one.link.id })
  await two.hears('ended')
  expect(await late.say('resume', { room, ringing: false })).toMatchObject({ gone: true })
})

test('whose line answers no knock is missed in a call before the link ends, and back with its first word', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  const [one, two] = await Promise.all([sara.back(), reza.back()])
  await inCall(one, two)
  vi.advanceTimersByTime(45_000)
  vi.useRealTimers()
  await one.say('usage', { bytes: 1, peers: {} })
  await two.hears('member-back')
  expect(two.events).toEqual(['incoming', 'member-away', 'member-back'])
  // The other one has said nothing yet, and finds out over the same link that the call is over.
  await clock(60_000)
  expect(await two.hears('ended')).toMatchObject({ reason: 'lost' })
})

test('a place is kept for a minute; a page that has forgotten its call frees it at once', async () => {
  const room = await inCall(sara, reza)
  sara.link.disconnect()
  await reza.hears('member-away')
  await clock(60_000)
  expect(await reza.hears('ended')).toMatchObject({ room, reason: 'lost' })

  const again = await sara.back()
  await inCall(again, mina)
  again.link.disconnect()
  await mina.hears('member-away')
  await (await again.back()).say('sync')
  await mina.hears('ended')
})

test('a call goes on while its sound does: all were cut off for minutes, or one still is', async () => {
  await mina.who.chatWith(reza.who)
  const room = await inCall(sara, reza)
  await restart()
  await clock(600_000)
  // Meanwhile nobody else is told that they are busy.
  expect(await (await mina.back()).say('invite', { to: id(reza), video: false })).toHaveProperty('room')
  const first = await sara.back()
  expect(await first.say('resume', { room, ringing: false })).toMatchObject({ members: [{ id: id(reza), away: true }] })
  for (const bytes of [1000, 2000, 3000]) {
    await first.say('usage', { room, bytes, peers: { [id(reza)]: bytes } })
    await clock(40_000)
  }
  const second = await reza.back()
  expect(await second.say('resume', { room, ringing: false })).toMatchObject({
    members: [{ id: id(sara), away: false }],
  })
  second.link.disconnect()
  await expect.poll(() => first.events.filter(event => event === 'member-away').length).toBe(1)
  await clock(40_000)
  // Nothing new has come from him.
  await first.say('usage', { room, bytes: 3000, peers: { [id(reza)]: 3000 } })
  await clock(40_000)
  expect(await first.hears('ended')).toMatchObject({ reason: 'lost' })
})

test('a call of three who were all cut off, and heard nothing of each other, is over', async () => {
  const room = await inCall(sara, reza)
  await sara.say('add', { to: id(mina), room })
  await mina.hears('incoming')
  await mina.say('accept', { to: id(sara), room })
  const resume = (page: Page): Promise<unknown> => page.say('resume', { room, ringing: false, silent: true })
  await restart()
  const back = await Promise.all([sara, reza, mina].map(page => page.back()))
  expect(await resume(back[0]!), 'a short cut ends nothing').toMatchObject({ room })
  await restart()
  await clock(60_000)
  for (const page of back) expect(await resume(await page.back())).toMatchObject({ gone: true })
})

test('a dial whose answer got lost is found again', async () => {
  await ask('POST /_control/mishaps', { body: { path: 'call:invite', kind: 'mute', times: 1 } })
  sara.link.emit('call:invite', { to: id(reza), video: false })
  const { room } = await reza.hears('incoming')
  sara.link.disconnect()
  const again = await sara.back()
  expect(await again.say('resume', { room: null, ringing: false })).toMatchObject({
    room,
    stillRinging: true,
    members: [],
  })
  await reza.say('accept', { to: id(sara), room })
  await again.hears('accepted')
})

test('only a call that one missed is news in the chat', async () => {
  const chat = await sara.who.chatWith(reza.who)
  const line = (text: string, duration: number | null): Promise<unknown> =>
    sara.who.emit('message:send', { chat_id: chat, type: 'call', text, duration })
  await line('voice', 12.5)
  await line('video-missed-declined', null)
  expect((await reza.who.row(chat))!.unread).toBe(0)
  await line('voice-missed', null)
  await line('voice-missed-cancelled', null)
  expect((await reza.who.row(chat))!.unread).toBe(2)
})

test('what the metering says reaches both; a volume that is used up ends the call', async () => {
  await inCall(sara, reza)
  const meter = (values: object): Promise<unknown> =>
    ask('POST /_control/calls', { body: { user_id: id(sara), ...values } })
  await meter({ vkbps: 300 })
  for (const page of [sara, reza]) expect(await page.hears('net')).toMatchObject({ intl: true, vkbps: 300 })
  await meter({ left: 5000 })
  expect(await sara.hears('limit-warn')).toMatchObject({ bytes: 5000 })
  await meter({ left: 0 })
  expect(await sara.hears('ended')).toMatchObject({ reason: 'limit', self: true })
  expect(await reza.hears('ended')).toMatchObject({ reason: 'limit', self: false })
  expect(reza.events).not.toContain('limit-warn')
})

test.for(['before', 'during'])('a device woken %s a ring hears that another one has taken it', async when => {
  const leave = async (): Promise<void> => {
    for (const link of [reza.link, people[1]!.link]) await link.timeout(5000).emitWithAck('client:away', { away: true })
  }
  if (when === 'before') await leave()
  const { room } = await sara.say<{ room: string }>('invite', { to: id(reza), video: false })
  await reza.hears('incoming')
  if (when === 'during') await leave()
  reza.link.emit('client:away', { away: false })
  await reza.say('accept', { to: id(sara), room })
  const { pushes } = (await ask<{ pushes: { user_id: number; payload: object }[] }>('GET /_control/pushes')).body
  expect(pushes.filter(one => one.user_id === id(reza)).map(one => one.payload)).toMatchObject([
    { call: true },
    { call_end: 'taken' },
  ])
})

test('a phone that comes back late leaves the place alone that its owner has taken on another device', async () => {
  const room = await inCall(sara, reza)
  await sara.say('add', { to: id(mina), room })
  await mina.hears('incoming')
  await mina.say('accept', { to: id(sara), room })
  mina.link.disconnect()
  await reza.hears('member-away')
  await clock(60_000)
  await reza.hears('member-left')
  const { token } = (
    await ask<{ token: string }>('POST /login', { body: { username: mina.who.user.username, password: PASSWORD } })
  ).body
  const laptop = await Page.of(mina.who, { token, caps: ['gcall'], dev: 'laptop' })
  await sara.say('add', { to: id(mina), room })
  await laptop.hears('incoming')
  await laptop.say('accept', { to: id(sara), room })
  await mina.who.ask('POST /call/leave', { room })
  expect(await laptop.say('resume', { room, ringing: false })).toHaveProperty('members')
})
