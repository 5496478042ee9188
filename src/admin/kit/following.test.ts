import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { $, $$ } from '../../core/dom'
import { html } from '../../core/markup'
import { S } from '../../core/state'
import { admField, admLoad, followNews, openSheet } from '.'
import { type } from './kit.fixture'

const heard: Record<string, (news?: object) => void> = {}
let reads = 0
let hidden = false

S.socket = { on: (event: string, act: () => void) => (heard[event] = act) } as unknown as NonNullable<typeof S.socket>
followNews()
Object.defineProperty(document, 'hidden', { get: () => hidden })
const show = (on: boolean): void => {
  hidden = !on
  document.dispatchEvent(new Event('visibilitychange'))
}

vi.useFakeTimers()
afterAll(() => {
  vi.useRealTimers()
})
beforeEach(async () => {
  reads = 0
  await admLoad(
    'فهرست',
    async () => ++reads,
    (read, overlay) => {
      overlay._follows = 7
      return {
        guard: false,
        body: html`
          ${admField('find', 'جستجو')}
          <output>${read}</output>
        `,
      }
    },
  )
})
afterEach(async () => {
  for (const layer of $$('.sheet-overlay, .ui-confirm')) layer.remove()
  await vi.advanceTimersByTimeAsync(60_000)
})

test('a burst of news is one reading, and what concerns somebody else is none', async () => {
  heard['admin:deed']!({ user_id: 8 })
  await vi.advanceTimersByTimeAsync(20_000)
  expect(reads).toBe(1)
  for (const event of ['admin:deed', 'admin:alert', 'connect'])
    heard[event]!(event === 'connect' ? undefined : { user_id: 7 })
  await vi.advanceTimersByTimeAsync(1000)
  expect([reads, $('output')!.textContent]).toEqual([2, '2'])
  for (let times = 0; times < 5; times++) {
    heard['admin:deed']!({ user_id: 7 })
    await vi.advanceTimersByTimeAsync(1000)
  }
  expect(reads).toBe(2)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(reads).toBe(3)
})

test('a hidden page reads nothing until somebody looks at it again', async () => {
  show(false)
  heard['admin:alert']!({ user_id: 7 })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(reads).toBe(1)
  show(true)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(reads).toBe(2)
})

test('nothing is drawn anew under somebody who types or answers a question; it comes when they are done', async () => {
  const before = openSheet()
  $('#find')!.focus()
  type('#find', 'سا')
  heard['admin:deed']!({ user_id: 7 })
  await vi.advanceTimersByTimeAsync(20_000)
  expect([openSheet(), reads]).toEqual([before, 1])
  document.body.append(Object.assign(document.createElement('div'), { className: 'ui-confirm' }))
  await vi.advanceTimersByTimeAsync(40_000)
  expect(reads).toBe(1)
  $('.ui-confirm')!.remove()
  await vi.advanceTimersByTimeAsync(2000)
  expect([reads, $<HTMLInputElement>('#find')!.value, document.activeElement!.id]).toEqual([2, 'سا', 'find'])
})

test('what happens while a list is still being read isn’t missing in it', async () => {
  let answered!: (read: number) => void
  let read = 0
  void admLoad(
    'فهرستِ کند',
    () =>
      ++read > 1
        ? read
        : new Promise<number>(resolve => {
            answered = resolve
          }),
    (_, overlay) => {
      overlay._follows = true
    },
  )
  heard['admin:deed']!({ user_id: 7 })
  await vi.advanceTimersByTimeAsync(20_000)
  answered(1)
  await vi.advanceTimersByTimeAsync(12_000)
  expect(read).toBe(2)
})
