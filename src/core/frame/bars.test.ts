import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { app } from '../app'
import { $$ } from '../dom'
import { S } from '../state'
import { connBarHeld, networkNews, renderOfflineBar, sayLink, STAYS_MS } from './bars'

const queue = (...waiting: { age: number; failed?: string }[]): void => {
  app.outboxAll = async () => waiting.map(({ age, failed }) => ({ at: Date.now() - age, failed })) as never
}
const strips = (): string[] => $$('.conn-bar').map(strip => strip.textContent)

beforeEach(() => {
  vi.useFakeTimers()
  Object.assign(S, { me: { id: 1 }, guest: false })
})
afterEach(async () => {
  queue()
  sayLink()
  await renderOfflineBar(false)
  vi.runAllTimers()
  expect(strips()).toEqual([])
  vi.useRealTimers()
})

test.each<[string, boolean, { age: number; failed?: string }[], string | undefined]>([
  [
    "offline every message that wasn't refused counts",
    true,
    [{ age: 0 }, { age: 9000, failed: 'no' }],
    '📴 بدون اینترنت — ۱ پیام در صف',
  ],
  ['offline with nothing waiting', true, [], '📴 بدون اینترنت'],
  ['online a message may take four seconds', false, [{ age: 3000 }], undefined],
  ['online one that takes longer shows', false, [{ age: 5000 }, { age: 100 }], 'در حال ارسالِ ۱ پیامِ در صف…'],
])('%s', async (_name, off, waiting, says) => {
  queue(...waiting)
  // Two at once must not make two strips.
  await Promise.all([renderOfflineBar(off), renderOfflineBar(off)])
  expect(strips()).toEqual(says ? [says] : [])
})

test('as long as the link is lost its words stand there with what waits, in a wording for each place', async () => {
  queue({ age: 0 }, { age: 0 })
  sayLink('lost')
  await vi.advanceTimersByTimeAsync(3_600_000)
  expect([document.documentElement.style.getPropertyValue('--network-news-narrow'), networkNews().at(-1)]).toEqual([
    '"در حال اتصال مجدد… — ۲ پیام در صف"',
    '📴 ۲ در صف',
  ])
})

test("a link that comes and goes doesn't make the words flicker", () => {
  const said: (string | undefined)[] = []
  for (let time = 0; time < 3 * STAYS_MS; time += 200) {
    sayLink(time % 400 ? 'back' : 'lost')
    const now = strips()[0]
    if (said.at(-1) !== now) said.push(now)
    vi.advanceTimersByTime(200)
  }
  expect(said.length).toBeLessThanOrEqual(3)
})

test('the reconnect strip waits until the VPN has settled', () => {
  const { dataset } = document.documentElement
  vi.setSystemTime(1_000_000)
  expect(connBarHeld()).toBe(false)
  Object.assign(dataset, { vpn: 'switching' })
  expect(connBarHeld()).toBe(true)
  Object.assign(dataset, { vpn: 'connected', vpnAt: '992001' })
  expect(connBarHeld()).toBe(true)
  // Long ago, or before the phone's clock was set back.
  for (const at of ['992000', '9000000']) {
    dataset.vpnAt = at
    expect(connBarHeld()).toBe(false)
  }
})
