import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { StartFlow } from '../config'
import { S } from '../state'
import { element, html } from '../markup'

let queue: (typeof import('./startup-cards'))['NUDGE']
let ran: string[]

/** A card that puts a sheet on the screen; the test takes it away. */
const card = (name: string) => (): void => {
  ran.push(name)
  document.body.append(Object.assign(document.createElement('div'), { className: 'sheet-overlay' }))
}
const closeCard = (): void => document.querySelector('.sheet-overlay')?.remove()
const flow = (start_flow: StartFlow): void => {
  S.ui = { start_flow }
}

beforeEach(async () => {
  vi.useFakeTimers()
  vi.resetModules()
  // The queue reads the state of its own load.
  const state = await import('../state')
  state.S.ui = S.ui = {}
  Object.defineProperty(state.S, 'ui', { get: () => S.ui, configurable: true })
  Object.assign((await import('../app')).app, { voiceRec: { active: false }, videoRec: { active: false } })
  queue = (await import('./startup-cards')).NUDGE
  ran = []
})
afterEach(() => {
  closeCard()
  vi.useRealTimers()
})

test('cards take turns, wait while something is open, and stop after two', () => {
  queue.add(5, 'install', card('install'))
  queue.add(3, 'reward', card('reward'))
  queue.add(0, 'pending-renew', card('renew'))
  vi.advanceTimersByTime(699)
  expect(ran).toEqual([])
  vi.advanceTimersByTime(1)
  expect(ran).toEqual(['renew'])
  vi.advanceTimersByTime(60_000)
  expect(ran).toEqual(['renew'])
  closeCard()
  vi.advanceTimersByTime(900)
  expect(ran).toEqual(['renew', 'reward'])
  closeCard()
  vi.advanceTimersByTime(60_000)
  queue.add(0, 'pending-renew', card('late'))
  vi.advanceTimersByTime(60_000)
  expect(ran).toEqual(['renew', 'reward'])
})

test.each([
  [
    'whoever is writing',
    html`
      <textarea></textarea>
    `,
  ],
  [
    'an open menu',
    html`
      <div id="ctxOverlay"></div>
    `,
  ],
  [
    'a photo that fills the screen',
    html`
      <div id="lightbox" aria-modal="true"></div>
    `,
  ],
  [
    'a notice that leads somewhere',
    html`
      <button class="toast tappable"></button>
    `,
  ],
])('a card waits for %s', (_, busy) => {
  const open = element(busy)
  document.body.append(open)
  open.focus()
  queue.add(5, 'install', card('install'))
  vi.advanceTimersByTime(60_000)
  expect(ran).toEqual([])
  open.remove()
  vi.advanceTimersByTime(900)
  expect(ran).toEqual(['install'])
})

test('a card that shows nothing, or fails, costs no turn', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {
    /* expected */
  })
  queue.add(0, 'pending-renew', () => false)
  queue.add(1, 'rc-after-recovery', () => {
    throw new Error('broken')
  })
  queue.add(3, 'reward', () => {
    ran.push('nothing on screen')
  })
  queue.add(5, 'install', card('install'))
  vi.advanceTimersByTime(700 + 300 + 300 + 1200)
  expect(ran).toEqual(['nothing on screen', 'install'])
})

test('the administrator orders the cards and switches them off', () => {
  flow({ order: ['install', 'renew'], items: { rc: { on: false } }, max: 7 })
  queue.add(0, 'pending-renew', () => {
    ran.push('renew')
  })
  queue.add(0, 'rc-after-recovery', () => {
    ran.push('rc')
  })
  queue.add(3, 'reward', () => {
    ran.push('reward')
  })
  queue.add(5, 'install', () => {
    ran.push('install')
  })
  vi.advanceTimersByTime(10_000)
  expect(ran).toEqual(['install', 'renew', 'reward'])
})

test.each<[StartFlow, number]>([
  [{ max: 2.5 }, 3],
  [{ max: 0 }, 2],
  [{ max: 9 }, 2],
  [{ max: 1 }, 1],
])('%j lets %d cards show', (settings, count) => {
  flow(settings)
  for (const name of ['a', 'b', 'c', 'd']) queue.add(0, name, card(name))
  for (let turn = 0; turn < 20; turn++) {
    vi.advanceTimersByTime(1200)
    closeCard()
  }
  expect(ran).toHaveLength(count)
})
