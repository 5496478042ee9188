import { beforeEach, expect, test, vi } from 'vitest'
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { element, html } from '../../core/markup'
import { S } from '../../core/state'
import type { Message } from '../types'
import { wireGestures } from './gestures'
import { drawn, ME, openTestChat, PEER, said } from './rows.fixture'
import { play } from '../../../tests/helpers/others'

const emit = vi.fn()
const msgMenu = vi.fn()
const pendingMenu = vi.fn()
const setReply = vi.fn()
const openUserProfile = vi.fn()
let thread: HTMLElement

beforeEach(() => {
  vi.useFakeTimers({ now: 1e6 * Math.ceil(Math.random() * 1e6) })
  openTestChat()
  play(app, {
    msgMenu,
    pendingMenu,
    setReply,
    openUserProfile,
    emitAck: async (...sent: unknown[]) => emit(...sent) ?? {},
  })
  S.socket = { emit, connected: true } as unknown as typeof S.socket
  for (const spy of [emit, msgMenu, pendingMenu, setReply, openUserProfile]) spy.mockClear()
  thread = document.createElement('div')
  document.body.replaceChildren(thread)
  document.documentElement.dir = 'rtl'
  thread.style.direction = 'rtl'
  wireGestures(thread)
  return () => vi.useRealTimers()
})

function show(fields?: Partial<Message>): HTMLElement {
  const message = said(fields)
  S.messages.push(message)
  const row = drawn(message)
  thread.append(row)
  return row
}

function touch(node: Element, type: string, x = 100, y = 100): Event {
  const point = { clientX: x, clientY: y }
  const event = Object.assign(new Event(type, { bubbles: true, cancelable: true }), {
    touches: type === 'touchend' ? [] : [point],
    changedTouches: [point],
  })
  node.dispatchEvent(event)
  return event
}
function tap(node: Element): void {
  touch(node, 'touchstart')
  touch(node, 'touchend')
}
function drag(row: Element, by: number, down = 0): void {
  touch(row, 'touchstart')
  for (const part of [0.3, 0.6, 1]) touch(row, 'touchmove', 100 + by * part, 100 + down * part)
  touch(row, 'touchend', 100 + by, 100 + down)
}

test('a row pulled far enough towards the middle is answered, in both page directions', () => {
  const [own, other] = [show({ sender_id: ME }), show()]
  drag(own, 60)
  expect([setReply.mock.calls, $('.swipe-reply')], 'without a field to answer in nothing moves').toEqual([[], null])
  document.body.append(
    element(html`
      <div id="composer"><textarea id="msgInput"></textarea></div>
    `),
  )
  for (const direction of ['rtl', 'ltr']) {
    for (const row of [own, other]) row.style.direction = direction
    const inward = direction === 'rtl' ? 1 : -1
    drag(own, 60 * inward)
    drag(other, -60 * inward)
    expect(setReply, direction).toHaveBeenCalledTimes(2)
    drag(own, 50 * inward)
    drag(own, -60 * inward)
    drag(own, 60 * inward, 80)
    expect(setReply, direction).toHaveBeenCalledTimes(2)
    setReply.mockClear()
  }
  drag(show({ id: -5, sender_id: ME, pending: true, cid: 'a' }), 60)
  expect(setReply).not.toHaveBeenCalled()
})

test('a finger held still opens the menu, and lifting it chooses nothing', () => {
  const row = show()
  touch(row, 'touchstart')
  vi.advanceTimersByTime(440)
  expect(msgMenu).not.toHaveBeenCalled()
  vi.advanceTimersByTime(20)
  expect(msgMenu).toHaveBeenCalledWith(Number(row.dataset.id), { x: 100, y: 100, touch: true })
  // Android's own right click follows.
  row.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }))
  expect(msgMenu).toHaveBeenCalledTimes(1)
  expect(touch(row, 'touchend').defaultPrevented).toBe(true)

  touch(row, 'touchstart')
  touch(row, 'touchmove', 100, 120)
  vi.advanceTimersByTime(500)
  expect(msgMenu).toHaveBeenCalledTimes(1)
})

test('two taps like a text once, also when a double click follows; on a picture they do not', () => {
  const row = show()
  tap(row)
  vi.advanceTimersByTime(300)
  tap(row)
  row.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }))
  expect(emit.mock.calls.map(([event, { emoji }]) => [event, emoji])).toEqual([['reaction:set', '👍']])

  const media = $('.media', show({ type: 'image', text: '', file_path: '/uploads/a.jpg' }))!
  tap(media)
  tap(media)
  expect(emit).toHaveBeenCalledTimes(1)

  const liked = show({ reactions: [{ emoji: '👍', user_id: ME }] })
  tap(liked)
  tap(liked)
  expect(emit.mock.lastCall![1]).toMatchObject({ emoji: null })
})

test('a tap on a reaction joins in, and takes the own one back', () => {
  const row = show({
    reactions: [
      { emoji: '❤️', user_id: ME },
      { emoji: '🔥', user_id: PEER },
    ],
  })
  for (const emoji of ['❤️', '❤️', '🔥']) {
    $(`[data-rx="${emoji}"]`, row)!.click()
    vi.advanceTimersByTime(300)
  }
  expect(emit.mock.calls.map(([, payload]) => payload.emoji)).toEqual([null, '🔥'])
})

test.each([
  [false, 1, []],
  [false, 2, [2]],
  [true, 1, []],
  [true, 2, [1, 2]],
])('a vote sends the whole new choice (several allowed: %s)', (multiple, option, choice) => {
  const options = [1, 2].map(id => ({ id, text: `گزینه ${id}`, votes: 1 }))
  const row = show({ type: 'poll', poll: { question: 'کی؟', options, my_votes: [1], total_voters: 2, multiple } })
  $(`[data-opt="${option}"]`, row)!.click()
  expect(emit).toHaveBeenCalledWith(
    'poll:vote',
    expect.objectContaining({ message_id: Number(row.dataset.id), option_ids: choice }),
  )
})

test('two options tapped one after the other both count, and a double tap once, before the server has answered', () => {
  const options = [1, 2, 3].map(id => ({ id, text: 'x', votes: 0 }))
  const row = show({ type: 'poll', poll: { question: 'کی؟', options, my_votes: [], total_voters: 0, multiple: true } })
  for (const option of [1, 1, 3]) $(`[data-opt="${option}"]`, row)!.click()
  expect(emit.mock.calls.map(([, { option_ids }]) => option_ids)).toEqual([[1], [1, 3]])
})

test('a vote that got no answer is sent again, unless there is a newer one', async () => {
  const options = [1, 2].map(id => ({ id, text: 'x', votes: 0 }))
  const row = show({ type: 'poll', poll: { question: 'کی؟', options, my_votes: [], total_voters: 0, multiple: false } })
  emit.mockReturnValueOnce({ error: 'offline' }).mockReturnValueOnce({ error: 'offline' })
  $('[data-opt="1"]', row)!.click()
  $('[data-opt="2"]', row)!.click()
  await vi.advanceTimersByTimeAsync(100)
  expect(emit.mock.calls.map(([, { option_ids }]) => option_ids)).toEqual([[1], [2], [2]])
})

test('a waiting bubble opens its menu on a tap; in selection mode nothing answers', () => {
  const waiting = show({ id: -9, sender_id: ME, pending: true, cid: 'a' })
  waiting.click()
  expect(pendingMenu).toHaveBeenCalledTimes(1)
  $(
    '.sticker-picture',
    show({ id: -8, sender_id: ME, type: 'sticker', text: '', file_path: '/stickers/tea.svg', pending: true, cid: 'b' }),
  )!.click()
  expect(pendingMenu).toHaveBeenCalledTimes(2)
  S.selectMode = true
  waiting.click()
  expect(pendingMenu).toHaveBeenCalledTimes(2)
})

test('a name leads to its person, a quote to its message', () => {
  const jumpToMsg = vi.fn()
  play(app, { jumpToMsg })
  S.activeChat = { id: 5, type: 'group', title: '' }
  const row = show({ reply_to: 3, reply_text: 'سلام' })
  $('.sender', row)!.click()
  expect(openUserProfile).toHaveBeenCalledWith(PEER)
  $('.quote', row)!.click()
  expect(jumpToMsg).toHaveBeenCalledWith(3)
  expect(S.jumpFrom).toBe(Number(row.dataset.id))
})
