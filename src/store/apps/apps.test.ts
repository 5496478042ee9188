import { expect, test, vi } from 'vitest'
import { appBadge, normApp } from './app-badge'
import { clientAppsSheet, platformLinks } from './client-apps'
import { $, $$ } from '../../core/dom'
import { snapPut } from '../../core/net/copies'
import { GUEST_ME, S } from '../../core/state'
import { sizeText } from './download'
import { perkOf } from '../reseller/application'
import { renderReseller } from '../reseller/panel'
import { unitPrice } from '../reseller/bulk'
import type { StoreCatalog } from '../records'

test('outside apps: half of a name finds the badge, a dangerous address is no link', () => {
  expect([
    normApp('NPV Tunnel'),
    !!appBadge('NekoBox for Android'),
    !!appBadge('Hiddify Next'),
    appBadge('دانلود مستقیم'),
  ]).toEqual(['npvtunnel', true, true, null])
  const links = platformLinks(
    {
      apps: { android: 'https://a.test/x.apk' },
      app_links: { android: [{ name: 'X', url: 'javascript:alert(1)' }, { url: 'https://b.test/' }, {}] },
    },
    'android',
  )
  expect(links.map(({ name }) => name)).toEqual(['دانلود مستقیم', 'دانلود'])
})

test('the list of outside apps comes from the device while the server is silent', async () => {
  vi.stubGlobal(
    'fetch',
    () =>
      new Promise(() => {
        /* packets vanish */
      }),
  )
  await snapPut('/shop/info', { app_links: { ios: [{ name: 'X', url: 'https://b.test/' }] } })
  clientAppsSheet()
  await vi.waitFor(() => expect($<HTMLAnchorElement>('.client-apps a')?.href).toBe('https://b.test/'))
})

test("a reseller finds the customers' configurations while the server is silent", async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  vi.stubGlobal(
    'fetch',
    () =>
      new Promise(() => {
        /* packets vanish */
      }),
  )
  S.me = { ...GUEST_ME, id: 8 }
  await snapPut('/reseller/summary', { balance: 5, discount_pct: 10, customers: 1, active: 1, total_spent: 0 })
  await snapPut('/services', { services: [{ id: 3, note: 'mahin', status: 'refunded', gb: 5 }] })
  const view = document.createElement('main')
  document.body.append(view)
  void renderReseller(view)
  await vi.advanceTimersByTimeAsync(2000)
  vi.useRealTimers()
  await vi.waitFor(() => expect($('.service', view)?.textContent).toContain('mahin'))
  // Nothing but its receipt is left of what was paid back.
  $('.service-head', view)!.click()
  expect($$('.panel-rows button', view)).toHaveLength(1)
})

test.each([
  [44.5, '۴۴٫۵ مگابایت'],
  [42, '۴۲ مگابایت'],
  [0, ''],
])('%s MB is told as %s', (mb, words) => {
  expect(sizeText(mb * 1_048_576)).toBe(words)
})

test('resellers: a perk brings its own picture, a batch costs its plan or its size less the discount', () => {
  expect([perkOf('⚡ سریع'), perkOf('سریع')]).toEqual([
    ['⚡', 'سریع'],
    ['✅', 'سریع'],
  ])
  const catalog = {
    plans: [{ service_type: 'regular', gb: 10, days: 30, price: 150_000 }],
    pricing: { regular: { gb: 1000, day: 100 }, national: { gb: 0, day: 0 }, reseller_discount_pct: 10 },
  } as unknown as StoreCatalog
  const price = (gb: number, service_type: 'regular' | 'national' = 'regular'): number | null =>
    unitPrice({ count: 1, gb, days: 30, service_type }, catalog)
  expect([price(10), price(20), price(20, 'national')]).toEqual([150_000, 20_700, null])
})
