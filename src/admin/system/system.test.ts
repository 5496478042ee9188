import { afterEach, expect, test, vi } from 'vitest'
import { app } from '../../core/app'
import { $, $$ } from '../../core/dom'
import { api, ApiError } from '../../core/net/api'
import { S } from '../../core/state'
import { save, settle, type } from '../kit/kit.fixture'
import { adminMaintSheet } from './maintenance'
import { adminOutageSheet } from './outage'
import { adminTelegramSheet } from './telegram'
import { adminTunnelSheet } from './tunnel'
import { detailOf, guardNote, testWords } from './tunnel-words'
import { admin2FASheet } from './two-factor'

vi.mock('../../core/net/api', async load => ({ ...(await load<object>()), api: vi.fn() }))
const server = vi.mocked(api)
app.asOwner = send => send({})
afterEach(() => {
  vi.useRealTimers()
  for (const layer of $$('.sheet-overlay, .ui-confirm, .toast')) layer.remove()
})

const answers = (given: Record<string, unknown> = {}): void => {
  server.mockReset().mockImplementation(async path => given[path] ?? {})
}
const sent = (): [string, unknown][] =>
  server.mock.calls.filter(([, options]) => options?.method === 'POST').map(([path, options]) => [path, options!.body])

test('addresses for the day of a cut are whole origins; this device takes them at once', async () => {
  answers({ '/config': { vpn_recheck_min: 0 } })
  server.mockImplementation(async path => {
    if (path === '/admin/tunnel/thrift') throw new Error('gone')
    return {}
  })
  await adminOutageSheet()
  expect($<HTMLInputElement>('#ouRecheck')!.value).toBe('۱۵')
  for (const wrong of ['http://a.example', 'https://a.example/path', 'https://a_b.example']) {
    type('#ouOrigins', wrong)
    expect(await save()).toContain(`این آدرس درست نیست: ${wrong}`)
  }
  type('#ouOrigins', 'https://a.example/, https://b.example:8443')
  expect(await save()).toBe('saved')
  expect(sent()).toEqual([['/admin/settings', { access_origins: 'https://a.example,https://b.example:8443' }]])
  expect(S.accessOrigins).toEqual(['https://a.example', 'https://b.example:8443'])
})

test('closing the whole app asks, closing a part doesn’t', async () => {
  answers({ '/admin/maint': { sections: ['store'] } })
  await adminMaintSheet()
  $('#mtAll')!.click()
  await save()
  $('.ui-confirm [data-no]')!.click()
  await settle()
  expect(sent()).toEqual([])
  $('#mtAll')!.click()
  $('#mt_wallet')!.click()
  // Somebody else has closed the chats meanwhile.
  answers({ '/admin/maint': { sections: ['store', 'chat'] } })
  expect([await save(), sent()]).toEqual([
    'saved',
    [['/admin/settings', { maintenance_sections: '["store","wallet","chat"]' }]],
  ])
})

test('a test message tries what was just typed', async () => {
  answers({ '/admin/tg': { token_set: true, chat: '1' } })
  await adminTelegramSheet()
  type('#tgToken', ' 12:ab ')
  $('[data-try="test"]')!.click()
  await settle()
  expect(sent().map(([path, body]) => [path, body])).toEqual([
    ['/admin/settings', { tg_bot_token: '12:ab' }],
    ['/admin/tg/test', undefined],
  ])
})

test('a code counts by its six digits', async () => {
  answers({ '/admin/2fa/status': { enabled: false }, '/admin/2fa/setup': { secret: 'ABC', uri: 'otpauth://x' } })
  await admin2FASheet()
  type('#faCode', '1234567')
  expect(await save()).toContain('کدِ ۶ رقمی')
  type('#faCode', '۱۲۳ ۴۵۶')
  expect([await save(), sent().at(-1)]).toEqual(['saved', ['/admin/2fa/enable', { code: '123456' }]])
})

test.each([
  [{ name: 'a', grade: 'dead', last_error: 'new' }, ['به سرورِ واسط نرسید']],
  [{ name: 'a', grade: 'other' }, ['هنوز آزمایش نشده — «تستِ همه» را بزن']],
  [
    { name: 'a', grade: 'flaky', latency_ms: 1200, hold: '4/6', parallel: 'x' },
    ['پاسخ در ۱٬۲۰۰ میلی‌ثانیه (آزمایشِ کم‌حجم)', 'نگه‌داشتنِ اتصال ۴ از ۶'],
  ],
])('a config that is %j', (row, words) => {
  expect(detailOf(row).filter(Boolean)).toEqual(words)
})

test('the guard’s gravest trouble is told first', () => {
  const pick = { rows: [], installed: true, auto: true }
  expect(guardNote({ running: true }, { ...pick, state: 'failing' })!.words).toContain('۱ بار')
  expect(guardNote({ running: true }, { ...pick, state: 'stuck', auto: false })!.words).toContain('انتخابِ خودکار خاموش')
  expect(guardNote({ running: false }, { ...pick, state: 'stuck' })).toBeUndefined()
  expect(testWords({ current: 'x', stage: 'new', done: 4, total: 4 })).toBe('در حال آزمایشِ x (۴ از ۴)')
})

test('a running test is followed while its sheet is open, and no longer', async () => {
  vi.useFakeTimers()
  const status = {
    xray: true,
    running: false,
    pick: { installed: true, auto: true, rows: [{ name: 'a', grade: 'untested' }], test: { running: true, total: 1 } },
  }
  answers({ '/admin/tunnel/status': status, '/admin/tunnel/pick': { pick: status.pick } })
  void adminTunnelSheet()
  await vi.advanceTimersByTimeAsync(6500)
  const asked = (): number => server.mock.calls.filter(([path]) => path === '/admin/tunnel/pick').length
  expect(asked()).toBe(2)
  $('#tnFrpc')!.click()
  await vi.advanceTimersByTimeAsync(0)
  expect([$('.toast')!.textContent, $('#tnFrpc')!.dataset.v, sent()]).toEqual(['اول تونل را روشن کن', '0', []])
  $('[data-adm-x]')!.click()
  await vi.advanceTimersByTimeAsync(9000)
  expect(asked()).toBe(2)
})

test('a config that somebody else has taken into use meanwhile is neither deleted nor replaced unasked', async () => {
  const pick = { installed: true, auto: true, rows: [{ name: 'a', grade: 'stable' }] }
  answers({ '/admin/tunnel/status': { running: true, active: 'b', pick } })
  await adminTunnelSheet()
  answers({ '/admin/tunnel/status': { running: true, active: 'a', pick } })
  const yes = async (): Promise<string> => {
    const words = $('.ui-confirm')!.textContent
    $('.ui-confirm [data-yes]')!.click()
    await settle()
    return words
  }
  $('[data-delete]')!.click()
  expect([await yes(), await yes()]).toEqual([
    expect.not.stringContaining('وصل نمی‌ماند'),
    expect.stringContaining('وصل نمی‌ماند'),
  ])
  expect(sent()).toEqual([['/admin/tunnel/delete', { name: 'a', in_use: true }]])

  // The sheet shows by now that it is at work, and then the guard takes another one.
  answers({ '/admin/tunnel/status': { running: true, active: 'c', pick } })
  await settle()
  $('[data-start]')!.removeAttribute('disabled')
  $('[data-start]')!.click()
  await settle()
  expect(await yes()).toContain('با «c» روشن شده')
  expect(sent()).toEqual([['/admin/tunnel/start', { name: 'a' }]])
})

test('a config that went with an answer that got lost counts as deleted', async () => {
  const pick = { installed: true, auto: true, rows: [{ name: 'a', grade: 'stable' }] }
  server.mockReset().mockImplementation(async path => {
    if (path === '/admin/tunnel/delete')
      throw new ApiError('این کانفیگ دیگر نیست', { status: 404, data: { error: '' } })
    return path === '/admin/tunnel/status' ? { pick } : {}
  })
  await adminTunnelSheet()
  $('[data-delete]')!.click()
  $('.ui-confirm [data-yes]')!.click()
  await settle()
  expect($('.toast')!.textContent).toBe('حذف شد')
})
