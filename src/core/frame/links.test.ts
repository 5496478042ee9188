import { EventEmitter } from 'node:events'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { app } from '../app'
import { deviceMemory } from '../device'
import { $ } from '../dom'
import { html } from '../markup'
import { S } from '../state'
import { sheet } from '../ui/sheet'
import { APP_LINK, followKeptInvite, handleInviteHash, keepInvite, openByUsername, restoreInvite } from './links'
import { play } from '../../../tests/helpers/others'

let answers: Record<string, object>
const asked: string[] = []
const opened = vi.fn()

beforeEach(() => {
  Object.assign(S, { me: { id: 1 }, guest: false })
  app.openChat = async (...place) => {
    opened('chat', ...place)
  }
  app.openUserProfile = async id => {
    opened('user', id)
  }
  answers = {}
  vi.stubGlobal('fetch', async (address: string) => {
    const path = address.replace('/api', '')
    asked.push(path)
    if (!answers[path]) throw new TypeError('no network')
    return Response.json(answers[path], { status: 'error' in answers[path] ? 404 : 200 })
  })
})
afterEach(() => {
  $('.sheet-overlay')?.remove()
  deviceMemory.del('pendingInvite')
  asked.length = 0
  opened.mockClear()
  vi.unstubAllGlobals()
  history.replaceState(null, '', '/')
})

/** As the hash listener does; the entry carries the state that arms Back. */
const follow = (hash: string): Promise<void> => {
  history.replaceState({ vesk: 1 }, '', `/${hash}`)
  return handleInviteHash()
}
const GROUP = { id: 9, title: 'کوهنوردی', type: 'group', member_count: 3 }

test.each([
  ['#join=aB_-9', true],
  ['#u=sara', true],
  ['#@news', true],
  ['#@news/123', true],
  ['#join=', false],
  ['#u=ab', false],
  ['#u=سارا', false],
  ['#@news/x', false],
  ['#@news/1234567890123', false],
  ['#join=a&b', false],
  ['#ref=sara', false],
])('%s is an app link: %s', (hash, is) => {
  expect(APP_LINK.test(hash)).toBe(is)
})

test('an invite opened by a guest is kept over sign-in, and a double tap joins once', async () => {
  S.guest = true
  app.authSheet = vi.fn()
  history.replaceState(null, '', '/#join=abc')
  keepInvite()
  await handleInviteHash()
  expect(asked).toEqual([])
  expect($('.toast')?.textContent).toBe('برای عضویت، اول ثبت‌نام کن — لینک دعوت نگه داشته شد')
  $('.toast')!.click()
  expect(app.authSheet).toHaveBeenCalledOnce()

  S.guest = false
  restoreInvite()
  answers = { '/invite/abc': { chat: GROUP }, '/invite/abc/join': { chat_id: 9 } }
  await handleInviteHash()
  expect(deviceMemory.get('pendingInvite')).toBeNull()
  const join = $('.sheet [data-join]')!
  expect(join.textContent).toBe('عضویت در گروه')
  join.click()
  join.click()
  await vi.waitFor(() => expect(opened).toHaveBeenCalledWith('chat', 9, undefined))
  expect(asked).toEqual(['/invite/abc', '/invite/abc/join'])
  expect($('.sheet')).toBeNull()
})

test("a kept invite outlives a start without a network, but not the server's no", async () => {
  deviceMemory.set('pendingInvite', 'abc')
  await follow('#join=abc')
  expect(deviceMemory.get('pendingInvite')).toBe('abc')
  answers = { '/invite/abc': { error: 'این لینک باطل شده' } }
  await follow('#join=abc')
  expect(deviceMemory.get('pendingInvite')).toBeNull()
  expect($('.toast')?.textContent).toBe('این لینک باطل شده')
})

test('an invitation that is tapped without a network opens once the link is back', async () => {
  const link = new EventEmitter()
  S.socket = link as unknown as typeof S.socket
  play(app, { voiceRec: {}, videoRec: {} })
  const usual = fetch
  let arrive = (_late: Response): void => {}
  vi.stubGlobal(
    'fetch',
    () =>
      new Promise(resolve => {
        arrive = resolve
      }),
  )
  const first = follow('#join=abc')
  vi.stubGlobal('fetch', usual)
  // The link is back for a moment only, in which the old request is answered and the new one lost.
  link.emit('connect')
  arrive(Response.json({ chat: GROUP }))
  await first
  expect($('.sheet [data-join]'), 'whichever answer comes first opens it').not.toBeNull()
  S.socket = null
})

test.each([
  ['#u=sara', ['user', 6]],
  ['#@news/12', ['chat', 9, 12]],
])(
  '%s, tapped without a network, opens once the link is back, unless its reader has gone on to something else',
  async (hash, opens) => {
    const link = Object.assign(new EventEmitter(), { id: 'first', connected: false })
    const there = {
      '/users/search?q=sara': { users: [{ id: 6, username: 'sara' }] },
      '/chats/username/news': { chat: { ...GROUP, joined: true } },
    }
    S.socket = link as unknown as typeof S.socket
    play(app, { voiceRec: {}, videoRec: {}, outboxFlush: async () => {} })
    const { tab } = S
    await follow(hash)
    S.tab = 'wallet'
    answers = there
    link.emit('connect')
    expect(asked).toHaveLength(1)

    Object.assign(S, { tab })
    answers = {}
    await follow(hash)
    answers = there
    link.emit('connect')
    await vi.waitFor(() => expect(opened.mock.calls).toEqual([opens]))

    // A request that hangs fails only when the link is back already.
    const usual = fetch
    let fail = (_reason: Error): void => {}
    vi.stubGlobal(
      'fetch',
      () =>
        new Promise((_, reject) => {
          fail = reject
        }),
    )
    const hanging = follow(hash)
    vi.stubGlobal('fetch', usual)
    Object.assign(link, { id: 'second', connected: true })
    fail(new TypeError('timed out'))
    await hanging
    await vi.waitFor(() => expect(opened).toHaveBeenCalledTimes(2))
    S.socket = null
  },
)

test('a kept invite leaves the address to what was shared into the app', () => {
  deviceMemory.set('pendingInvite', 'abc')
  history.replaceState(null, '', '/?share=1')
  restoreInvite()
  expect(location.search + location.hash).toBe('?share=1')
})

test("an invitation whose answer takes long doesn't take away the sheet that was opened meanwhile, and is kept", async () => {
  answers = { '/invite/abc': { chat: GROUP } }
  const coming = follow('#join=abc')
  sheet(html`
    <input />
  `)
  await coming
  expect([$('.sheet input'), deviceMemory.get('pendingInvite')]).toEqual([expect.anything(), 'abc'])
})

test("a post's link opens the chat at the post; its address is used up and Back stays armed", async () => {
  answers = { '/chats/username/news': { chat: { ...GROUP, joined: true } } }
  await follow('#@news/123')
  expect(opened).toHaveBeenCalledWith('chat', 9, 123)
  expect(location.hash).toBe('')
  expect(history.state).toEqual({ vesk: 1 })
})

test('who must be approved is told so and stays outside; who was removed finds no button', async () => {
  answers = {
    '/invite/a': { chat: { ...GROUP, join_mode: 'request' } },
    '/invite/a/join': { requested: true },
    '/invite/b': { chat: { ...GROUP, banned: 1 } },
  }
  await follow('#join=a')
  $('.sheet [data-join]')!.click()
  await vi.waitFor(() => expect($('.toast')?.textContent).toBe('📥 درخواست عضویت ارسال شد — منتظر تأیید مدیر'))
  expect(opened).not.toHaveBeenCalled()
  await follow('#join=b')
  expect($('.sheet [data-join]')).toBeNull()
})

test('a mention finds the person of exactly that name, else the public chat', async () => {
  answers = {
    '/users/search?q=SARA': { users: [{ id: 4, username: 'sara_2' }, { id: 5 }, { id: 6, username: 'Sara' }] },
    '/users/search?q=news': { users: [] },
    '/chats/username/news': { chat: { ...GROUP, joined: true } },
  }
  await openByUsername('@SARA')
  expect(opened).toHaveBeenLastCalledWith('user', 6)
  await openByUsername('news')
  expect(opened).toHaveBeenLastCalledWith('chat', 9, undefined)
})

test("a link that can't be looked up for want of a network isn't called wrong", async () => {
  app.outboxFlush = async () => {}
  await follow('#@news')
  expect($('.toast')?.textContent).toBe('📴 این کار به اینترنت نیاز دارد')
  $('.toast')?.remove()
  answers['/chats/username/news'] = { error: 'گفتگو پیدا نشد' }
  await openByUsername('news')
  expect($('.toast')?.textContent, 'there may be a person of that name').not.toBe('یافت نشد')
  await follow('#@news')
  expect($('.toast')?.textContent).toBe('یافت نشد')
})

test('a link to a person that a guest has tapped opens once they have an account', async () => {
  S.guest = true
  await follow('#u=sara')
  Object.assign(S, { guest: false })
  answers = { '/users/search?q=sara': { users: [{ id: 6, username: 'sara' }] } }
  followKeptInvite()
  await vi.waitFor(() => expect(opened).toHaveBeenCalledWith('user', 6))
})

test('a channel whose answer takes long doesn’t take away the sheet that was opened meanwhile', async () => {
  answers = { '/chats/username/news': { chat: { ...GROUP, type: 'channel', username: 'news' } } }
  const following = follow('#@news')
  sheet(html`
    <input />
  `)
  await following
  expect($('.sheet input')).not.toBeNull()
})
