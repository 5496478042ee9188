import { afterEach, expect, test, vi } from 'vitest'
import { app } from '../app'
import { $, $$ } from '../dom'
import { S } from '../state'
import { connBarHeld, renderOfflineBar } from './bars'

afterEach(() => { $('#offBar')?.remove() })

test.each<[string, boolean, { age: number; failed?: string }[], string | undefined]>([
  ['offline every message that wasn\'t refused counts', true, [{ age: 0 }, { age: 9000, failed: 'no' }], '📴 بدون اینترنت · ۱ پیام در صف'],
  ['offline with nothing waiting', true, [], '📴 بدون اینترنت'],
  ['online a message may take four seconds', false, [{ age: 3000 }], undefined],
  ['online one that takes longer shows', false, [{ age: 5000 }, { age: 100 }], 'در حال ارسالِ ۱ پیامِ در صف…'],
])('%s', async (_name, off, waiting, says) => {
  Object.assign(S, { me: { id: 1 }, guest: false })
  app.outboxAll = async () => waiting.map(({ age, failed }) => ({ at: Date.now() - age, failed })) as never
  // Two at once must not make two strips.
  await Promise.all([renderOfflineBar(off), renderOfflineBar(off)])
  expect($$('.conn-bar').map(strip => strip.textContent)).toEqual(says ? [says] : [])
})

test('the reconnect strip waits until the VPN has settled', () => {
  const { dataset } = document.documentElement
  vi.useFakeTimers({ now: 1_000_000 })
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
  vi.useRealTimers()
})
