import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { element, html } from '../markup'
import { app } from '../app'
import { S } from '../state'
import { menuPlace, showCtx } from './menu'
import { reactionsOf, setReaction } from './reactions'
import type { Message } from '../../conversation/types'

const $ = (selector: string): HTMLElement => document.querySelector<HTMLElement>(selector)!
const emit = vi.fn()
const message = (id: number, reactions: [emoji: string, user: number][]): Message =>
  ({
    id,
    reactions: reactions.map(([emoji, user_id]) => ({ emoji, user_id, display_name: `نفر ${user_id}` })),
  }) as Message

beforeEach(() => {
  document.body.replaceChildren()
  vi.useFakeTimers()
  emit.mockReset()
  S.me = { id: 1, display_name: 'سارا' } as typeof S.me
  S.socket = { connected: true } as unknown as typeof S.socket
  app.emitAck = ((...sent: unknown[]) => new Promise(answer => void emit(...sent, answer))) as typeof app.emitAck
  S.messages = [message(7, [['👍', 1]])]
})
afterEach(() => {
  vi.useRealTimers()
})

test('the finger that opened the menu chooses nothing when it lifts', () => {
  const copy = vi.fn()
  showCtx([['کپی', copy]], null, { x: 100, y: 400, touch: true })
  const lift = (place: string): boolean => $(place).dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }))
  vi.advanceTimersByTime(700)
  lift('.ctx-row')
  lift('#ctxOverlay')
  expect($('.ctx')).not.toBeNull()
  $('.ctx').dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  lift('.ctx')
  expect($('.ctx')).not.toBeNull()
  lift('.ctx-row')
  expect(copy).toHaveBeenCalledOnce()
  expect($('#ctxOverlay')).toBeNull()
})

test.each([
  ['a finger: above it', { x: 200, y: 500, touch: true }, 300, { left: 90, top: 182 }],
  ['a finger near the top: below it', { x: 200, y: 100, touch: true }, 300, { left: 90, top: 128 }],
  ['a mouse: under the pointer', { x: 10, y: 100 }, 300, { left: 8, top: 108 }],
  ['a mouse near the bottom: over the pointer', { x: 385, y: 800 }, 300, { left: 162, top: 492 }],
  ['no room on either side: from the top', { x: 200, y: 400 }, 800, { left: 90, top: 8 }],
])('the menu opens for %s', (_, anchor, height, place) => {
  expect(menuPlace(anchor, 220, height, 390, 844)).toEqual(place)
})

test('a message lifts a copy that nothing takes for the message itself', () => {
  const row = element(html`
    <div id="msg-7" class="msg selected">
      <div class="bubble"><video id="film" autoplay></video></div>
    </div>
  `)
  document.body.append(row)
  const at = vi.spyOn(row, 'getBoundingClientRect').mockReturnValue(new DOMRect(10, 50, 300, 60))
  showCtx([['پاسخ', () => {}]], 7)
  const copy = $('.ctx-ghost')
  expect(copy.matches('.selected, [id]') || copy.querySelector('[id], [autoplay]')).toBeFalsy()
  expect([copy.style.top, copy.style.width, copy.getAttribute('aria-hidden')]).toEqual(['50px', '300px', 'true'])
  expect($('[aria-pressed="true"]').dataset.emoji).toBe('👍')
  at.mockReturnValue(new DOMRect(10, -80, 300, 60))
  showCtx([], 7)
  expect($('.for-message')).not.toBeNull()
  expect($('.ctx-ghost')).toBeNull()
})

test('a reaction goes to the server, and only a new one bursts', async () => {
  document.body.append(
    element(html`
      <div id="msg-7"><div class="bubble"></div></div>
    `),
  )
  setReaction(-5, '👍')
  expect(emit).not.toHaveBeenCalled()
  setReaction(7, '👍')
  expect($('.react-burst')).toBeNull()
  setReaction(7, '🔥')
  expect($('.react-burst').textContent).toBe('🔥')
  expect(emit.mock.calls.map(call => call[1] as unknown)).toMatchObject([
    { id: 7, emoji: '👍' },
    { id: 7, emoji: '🔥' },
  ])
  // The link broke before an answer came.
  emit.mock.lastCall![2]({ error: 'offline' })
  await vi.waitFor(() => expect(emit).toHaveBeenCalledTimes(3))
  expect(emit.mock.lastCall![1]).toMatchObject({ id: 7, emoji: '🔥' })
  // Until then it counts all the same, beside what others have left meanwhile.
  expect(
    reactionsOf(
      message(7, [
        ['👍', 1],
        ['🎉', 2],
      ]),
    ),
  ).toMatchObject([
    { emoji: '🎉', user_id: 2 },
    { emoji: '🔥', user_id: 1 },
  ])
  emit.mock.lastCall![2]({ error: 'forbidden' })
  await vi.waitFor(() => expect(reactionsOf(S.messages[0]!)).toMatchObject([{ emoji: '👍', user_id: 1 }]))
  expect(emit).toHaveBeenCalledTimes(3)
  expect($('.toast').textContent).toBe('واکنش ممکن نیست')
})
