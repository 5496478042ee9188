import { expect, test } from 'vitest'
import { $, $$ } from '../../core/dom'
import { element } from '../../core/markup'
import { serverNow } from '../../core/clock'
import { gaugeCell, gbText, svcGaugesHtml, timeGauge } from './gauges'
import type { Service, ServiceLive } from '../records'

test.each([
  [1.3, '26.0 52.0', '0.0'],
  [0.5, '70.0 8.0', '69.1'],
  [-0.2, '114.0 52.0', undefined],
])('%f full', (frac, end, blank) => {
  const gauge = element(gaugeCell({ frac, num: '', label: '', end: '' }))
  const knob = $('.knob', gauge)!
  expect([
    `${knob.getAttribute('cx')} ${knob.getAttribute('cy')}`,
    $('.fill', gauge)?.getAttribute('stroke-dashoffset'),
  ]).toEqual([end, blank])
})

test.each<[days: number | undefined, hoursLeft: number | null, ticks: number, lit: number, words: string]>([
  [90, 80 * 24, 60, 60, '۸۰ روز مانده'],
  [undefined, 96, 30, 4, '۴ روز مانده'],
  [30, 0, 30, 0, '— زمان تمام شد'],
  [30, null, 30, 30, '∞ بدون انقضا'],
  // Days would make no scale.
  [1, 18, 24, 18, '۱۸ ساعت مانده'],
  [2, 30, 48, 30, '۳۰ ساعت مانده'],
  [1, null, 1, 1, '∞ بدون انقضا'],
])('%s days bought, %s hours left', (days, hoursLeft, ticks, lit, words) => {
  const now = serverNow()
  const gauge = element(
    timeGauge({ days, created_at: now - 90 * 86_400 }, hoursLeft === null ? null : now + hoursLeft * 3600 - 1),
  )
  expect([$$('.day', gauge).length, $$('.day.on', gauge).length, gauge.getAttribute('aria-label')]).toEqual([
    ticks,
    lit,
    words,
  ])
  expect(gauge.textContent).not.toContain('NaN')
})

test('a free test of six hours begins with a full gauge', () => {
  const now = serverNow()
  const gauge = element(timeGauge({ days: 1, created_at: now }, now + 6 * 3600))
  expect([$$('.day', gauge).length, $$('.day.on', gauge).length]).toEqual([6, 6])
})

test('volumes have Persian’s decimal mark', () => {
  expect([5, 0.04, 10.2].map(gbText)).toEqual(['۵٫۰', '۰٫۰', '۱۰'])
})

test('a service that is switched off warns, however much is left', () => {
  const service = { gb: 50, days: 30 } as Service
  const live = { used: 0, totalGB: 0, expiryTime: 0, enable: true } as ServiceLive
  const low = (now: ServiceLive): boolean => element(svcGaugesHtml(now, service)).matches('.is-low')
  expect([low(live), low({ ...live, enable: false }), low({ ...live, used: 45 * 2 ** 30 })]).toEqual([
    false,
    true,
    true,
  ])
})
