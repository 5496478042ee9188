import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Message } from '../conversation/types'
import { dropBanner, inAppNotify } from './banner'
import { app } from '../core/app'
import { $ } from '../core/dom'
import { S } from '../core/state'
import { play } from '../../tests/helpers/others'

const openChat = vi.fn()
const message = { id: 1, chat_id: 3, sender_id: 2, type: 'text', text: 'سلام' } as Message
const banner = (): HTMLElement => $('#inAppNotif')!
const shows = (): boolean => !!$('#inAppNotif.show')

beforeEach(() => {
  vi.useFakeTimers()
  openChat.mockClear()
  play(app, { openChat, callFront: () => false })
  S.chats = [{ id: 3, type: 'private', title: '  ' }]
  HTMLElement.prototype.setPointerCapture = () => {}
})
afterEach(() => {
  vi.runAllTimers()
  vi.useRealTimers()
})

/** A finger goes from the middle of the banner by this much and lifts; the browser then clicks. */
function drag(across: number, down = 0): void {
  for (const [type, x, y] of [
    ['pointerdown', 0, 0],
    ['pointermove', across, down],
    ['pointerup', across, down],
  ] as const) {
    banner().dispatchEvent(new PointerEvent(type, { clientX: x, clientY: y }))
  }
  banner().click()
}

test('it goes by itself, and a tap opens the chat', () => {
  inAppNotify(message)
  expect(banner().textContent).toContain('؟')
  vi.advanceTimersByTime(4499)
  expect(shows()).toBe(true)
  vi.advanceTimersByTime(1)
  expect(shows()).toBe(false)
  inAppNotify(message)
  drag(3, 2)
  expect([shows(), openChat.mock.calls]).toEqual([false, [[3]]])
})

test("one message after the other doesn't keep it, who wrote in a group is named, and under a finger it stays what it is", () => {
  S.chats = [
    { id: 3, type: 'group', title: 'دوستان' },
    { id: 4, type: 'private', title: 'مینا' },
  ]
  const say = (text: string, chat_id = 3): void => inAppNotify({ ...message, text, chat_id, sender_name: 'رضا' })
  for (let second = 0; second < 4; second++) {
    say(String(second))
    vi.advanceTimersByTime(1000)
  }
  expect([shows(), banner().textContent]).toEqual([true, 'ددوستانرضا: 3'])
  vi.advanceTimersByTime(500)
  expect(shows()).toBe(false)

  say('بیا', 4)
  banner().dispatchEvent(new PointerEvent('pointerdown'))
  say('کجایی؟')
  banner().dispatchEvent(new PointerEvent('pointerup'))
  banner().click()
  expect(openChat).toHaveBeenCalledWith(4)
})

test.each([
  [64, 0, true],
  [-65, 0, false],
  [5, 40, true],
])('a drag by %i and %i pixels: it stays %s, and nothing opens', (across, down, stays) => {
  inAppNotify(message)
  drag(across, down)
  vi.advanceTimersByTime(3000)
  expect([shows(), openChat.mock.calls.length]).toEqual([stays, 0])
  vi.advanceTimersByTime(500)
  expect(shows()).toBe(false)
})

test('it leaves with the news that it brought', () => {
  inAppNotify(message)
  dropBanner(4)
  expect(shows()).toBe(true)
  dropBanner(3)
  expect(shows()).toBe(false)
})

test('nobody reads over a locked phone, and a call keeps its buttons', () => {
  const lock = document.body.appendChild(Object.assign(document.createElement('div'), { id: 'lockScreen' }))
  inAppNotify(message)
  lock.remove()
  app.callFront = () => true
  inAppNotify(message)
  expect(shows()).toBe(false)
})
