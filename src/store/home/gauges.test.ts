import { expect, test } from 'vitest'
import { $, $$ } from '../../core/dom'
import { element } from '../../core/markup'
import { dayGauge, gaugeCell, svcGaugesHtml } from './gauges'
import type { Service, ServiceLive } from '../records'

test.each([[1.3, '26.0 52.0', '0.0'], [0.5, '70.0 8.0', '69.1'], [-0.2, '114.0 52.0', undefined]])('%f full', (frac, end, blank) => {
  const gauge = element(gaugeCell({ frac, num: '', label: '', end: '' }))
  const knob = $('.knob', gauge)!
  expect([`${knob.getAttribute('cx')} ${knob.getAttribute('cy')}`, $('.fill', gauge)?.getAttribute('stroke-dashoffset')]).toEqual([end, blank])
})

test.each<[number | undefined, number | null, number, number, string]>([
  [90, 80, 60, 60, '۸۰'], [undefined, 4, 30, 4, '۴'], [1, 1, 1, 1, '۱'], [30, 0, 30, 0, '—'], [30, null, 30, 30, '∞'],
])('%s days bought, %s left', (days, left, ticks, lit, figure) => {
  const gauge = element(dayGauge({ days }, left))
  expect([$$('.day', gauge).length, $$('.day.on', gauge).length, $('.figure', gauge)!.textContent]).toEqual([ticks, lit, figure])
  expect(gauge.textContent).not.toContain('NaN')
})

test('a service that is switched off warns, however much is left', () => {
  const service = { gb: 50, days: 30 } as Service
  const live = { used: 0, totalGB: 0, expiryTime: 0, enable: true } as ServiceLive
  const low = (now: ServiceLive): boolean => element(svcGaugesHtml(now, service)).matches('.is-low')
  expect([low(live), low({ ...live, enable: false }), low({ ...live, used: 45 * 2 ** 30 })]).toEqual([false, true, true])
})
