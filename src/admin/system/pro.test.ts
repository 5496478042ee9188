import { afterEach, expect, test, vi } from 'vitest'
import { $, $$ } from '../../core/dom'
import { api } from '../../core/net/api'
import { save, settle, type } from '../kit/kit.fixture'
import { adminProSheet } from './pro'
import { adminProSubsSheet } from './pro-subscribers'
import { admTurnGwOk } from './turn-door'

vi.mock('../../core/net/api', async load => ({ ...(await load<object>()), api: vi.fn() }))
const server = vi.mocked(api)
afterEach(() => {
  for (const layer of $$('.sheet-overlay, .ui-confirm, .toast')) layer.remove()
})

test.each([
  ['', true],
  ['turn:', true],
  ['gw.example', true],
  ['TURNS:gw.example:3478/?transport=tcp', true],
  ['192.0.2.1:1', true],
  ['[2001:db8::1]:65535', true],
  ['gw.example:0', false],
  ['gw.example:65536', false],
  ['[192.0.2.1]', false],
  ['-a.example', false],
  ['a_b.example', false],
  ['a..b', false],
  ['a.', false],
])('the door %j', (door, right) => {
  expect(admTurnGwOk(door)).toBe(right)
})

const SETTINGS = {
  pro_enabled: '0',
  quota_free_mb: '500',
  quota_pro_mb: '500',
  call_rate_voice: '0.05',
  call_rate_video: '100',
  pro_remind_days: '3',
  pro_plans: '[{"days":30,"price":0}]',
}

test('the tier’s settings are whole before any is saved; switching it on asks', async () => {
  server.mockReset().mockImplementation(async path => {
    if (path === '/admin/call-settings') throw new Error('an older server')
    return path === '/admin/pro' ? { settings: SETTINGS, stats: {} } : {}
  })
  const posted = (): unknown[] =>
    server.mock.calls.filter(([path]) => path === '/admin/settings').map(([, options]) => options!.body)
  await adminProSheet()
  expect([await save(), posted()]).toEqual(['saved', []])
  await adminProSheet()
  for (const [field, value, why] of [
    ['#quota_pro_mb', '499', 'کمتر باشد'],
    ['#call_rate_voice', '0', '۰٫۰۵'],
    ['#call_rate_voice', '', 'حجم‌ها'],
    ['[data-f="days"]', '', 'هر پلن'],
  ] as const) {
    const before = $<HTMLInputElement>(field)!.value
    type(field, value)
    expect(await save()).toContain(why)
    type(field, before)
  }
  $('#pro_enabled')!.click()
  await save()
  $('.ui-confirm [data-no]')!.click()
  await settle()
  expect(posted()).toEqual([])
  $('.adm-primary')!.click()
  await settle()
  $('.ui-confirm [data-yes]')!.click()
  await settle()
  expect(posted()).toEqual([{ pro_enabled: '1' }])
})

test('subscribers: what is shown is filtered at once, Enter asks the server', async () => {
  const user = {
    id: 1,
    username: 'sara',
    display_name: 'سارا',
    pro_until: Date.now() / 1000 + 3 * 86_400,
    days_left: 3,
    periods: 2,
    paid: 0,
    gift_paid: 99_000,
    gift_from: 'رضا',
    last_source: 'new',
  }
  server.mockReset().mockImplementation(async () => ({
    users: [user, { ...user, username: 'reza', display_name: 'رضا', pro_until: 0, gift_paid: 0 }],
    remind_days: 3,
  }))
  await adminProSubsSheet('wrong')
  const [sara, reza] = $$('.adm-queue')
  expect([
    sara!.textContent.includes('بدونِ پرداخت'),
    reza!.textContent.includes('لغوشده'),
    reza!.textContent.includes('پایان:'),
  ]).toEqual([false, true, false])
  type('#psQ', '@SARA')
  $('#psQ')!.dispatchEvent(new Event('input', { bubbles: true }))
  expect([sara!.hidden, reza!.hidden]).toEqual([false, true])
  $('#psQ')!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
  await settle()
  expect(server.mock.calls.map(([path]) => path)).toEqual([
    '/admin/pro/subscribers?f=active',
    '/admin/pro/subscribers?f=active&q=%40SARA',
  ])
})
