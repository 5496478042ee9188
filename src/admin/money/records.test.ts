import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { $, $$ } from '../../core/dom'
import { fill } from '../../core/markup'
import { S } from '../../core/state'
import { admBack } from '../kit'
import { adminAlertsSheet, openAlerts, type SystemAlert } from './alerts'
import { adminAuditSheet, admSettingsTarget, type AuditEntry } from './audit'
import { revenueChart } from './chart'
import { answer, refusal, reply, reset, sent, server, settle, tap, trouble, type } from './money.fixture'
import { finReport } from './period-report'
import { adminAnalyticsSheet } from './report'
import { adminRewardSheet } from './rewards'

vi.mock('../../core/net/api', async original => ({ ...(await original<object>()), api: vi.fn() }))

/** Noon in Iran. */
const NOW = Date.UTC(2026, 11, 25, 8, 30)
beforeEach(() => {
  vi.useFakeTimers({ now: NOW })
  answer()
})
afterEach(() => {
  reset()
  vi.useRealTimers()
})
const choose = (bar: string, key: string): Promise<void> => tap(`${bar} [data-k="${key}"]`)

test('changed settings are told in the words of their tools', () => {
  expect(admSettingsTarget('payment_card:••••4455,min_topup:changed,usd_toman:removed,strange_key,')).toBe(
    'کارت بانکی (••••۴۴۵۵)، کمترین شارژ، نرخ دلار (برداشته شد)، strange_key',
  )
  expect(admSettingsTarget('')).toBe('')
})

test('the log goes back by pages from the last row, and a failed page keeps its place', async () => {
  const page = (from: number, count: number): { audit: AuditEntry[] } => ({
    audit: Array.from({ length: count }, (_, at) => ({
      id: from - at,
      action: 'admin.export',
      target: `row${from - at}`,
      at: 1,
    })),
  })
  server['/admin/audit?limit=100&kind=admin'] = page(300, 100)
  server['/admin/audit?limit=100&kind=admin&before=201'] = refusal('نشد', 500)
  await adminAuditSheet('admin')
  expect($('.adm-deed')!.textContent).toContain('سیستم')
  await tap('[data-more]')
  expect([$('[data-more]')!.textContent, $$('.adm-deed').length]).toEqual(['بار نشد — دوباره بزن', 100])
  await type('#auFind', 'ROW150')
  expect($('[data-not-found]')!.hidden).toBe(false)
  server['/admin/audit?limit=100&kind=admin&before=201'] = page(200, 60)
  await tap('[data-more]')
  expect([
    $$('.adm-deed').filter(row => !row.hidden).length,
    $('[data-not-found]')!.hidden,
    $('[data-more]')!.hidden,
  ]).toEqual([1, true, true])
})

test('only the newest period is drawn, and Back finds it again', async () => {
  const report = (sales: number): object => ({ period: { sales } })
  Object.assign(server, {
    '/admin/analytics': {},
    '/admin/sales': {},
    '/admin/finance?range=30d': report(30),
    '/admin/finance?range=7d': report(7),
  })
  let late: (answer: unknown) => void
  server['/admin/finance?range=all'] = () =>
    new Promise(resolve => {
      late = resolve
    })
  await adminAnalyticsSheet('nonsense')
  const sales = (): string | undefined => $('.adm-period strong')?.textContent
  expect(sales()).toBe('۳۰ تومان')
  await choose('#finRange', 'all')
  await choose('#finRange', '7d')
  late!(report(999))
  await settle()
  expect(sales()).toBe('۷ تومان')
  await tap('[data-all-time]')
  expect($('.adm-sh-t')!.textContent).toBe('آمار کل و خروجی اکسل')
  await tap('[data-adm-back]')
  expect([$('#finRange')!.dataset.v, sales()]).toEqual(['7d', '۷ تومان'])

  server['/admin/finance?range=today'] = refusal('نشد', 500)
  await choose('#finRange', 'today')
  server['/admin/finance?range=today'] = report(1)
  await tap('.adm-report [data-retry]')
  expect(sales()).toBe('۱ تومان')
})

test('a report adds up all coins, keeps idle days visible and leaves out who bought nothing', () => {
  const place = document.createElement('div')
  fill(
    place,
    finReport({
      daily: [
        { d: '۱ دی', v: 0 },
        { d: '۲ دی', v: 1000 },
      ],
      topup_methods: [
        { method: 'card', sum: 100, n: 1 },
        { method: 'usdt', sum: 20, n: 2 },
        { method: 'ton', sum: 3, n: 3 },
      ],
      top_customers: [{ username: 'a', name: 'آ', spent: 0, orders: 0 }],
      top_plans: [{ name: 'ماهانه', cnt: 2, rev: 5000 }],
    }),
  )
  expect($$('.adm-bars i', place).map(bar => bar.style.height)).toEqual(['2%', '100%'])
  expect($$('.adm-ways b', place).map(sum => sum.textContent)).toEqual(['۱۰۰', '۲۳'])
  expect([$$('.adm-best', place).length, place.textContent!.includes('رمزارز (۵)')]).toEqual([1, true])
})

test('each of fourteen columns bears the day whose sum it shows, also past midnight in Iran', () => {
  vi.setSystemTime(Date.UTC(2026, 11, 24, 22))
  const place = document.createElement('div')
  fill(
    place,
    revenueChart([
      { d: '2026-12-25', v: 5 },
      { d: '2026-12-25', v: 8000 },
      { d: '2026-12-24', v: 1 },
    ]),
  )
  const columns = $$('.adm-bars > span', place)
  expect([columns.length, columns.at(-1)!.title, $('i', columns.at(-1))!.style.height]).toEqual([
    14,
    '۱۰/۴: ۸,۰۰۰ تومان',
    '100%',
  ])
})

test('alerts stand under their days; marking them seen clears every kind and the badge', async () => {
  const alert = (more: Partial<SystemAlert>): SystemAlert => ({
    kind: 'پنل',
    text: 'x',
    created_at: NOW / 1000,
    seen: false,
    ...more,
  })
  server['/admin/alerts?kind=%D9%BE%D9%86%D9%84'] = {
    alerts: [
      alert({}),
      alert({ kind: 'چیز تازه', seen: true, user_id: 7, who: 'سارا' }),
      alert({ created_at: NOW / 1000 - 86_400 }),
    ],
    total: 9,
    unseen: 4,
    kinds: [{ kind: 'پنل', n: 3, unseen: 1 }],
  }
  await adminAlertsSheet('پنل')
  const rows = $$('.adm-alert')
  expect([
    $$('.adm-day').length,
    rows.map(row => row.tagName),
    rows[0]!.className,
    rows[1]!.textContent!.startsWith('🔔'),
  ]).toEqual([2, ['DIV', 'BUTTON', 'DIV'], 'row adm-alert bad is-new', true])
  server['/admin/alerts/seen'] = refusal('نشد')
  S.adminUnseen = 3
  await tap('.adm-primary')
  expect([trouble(), S.adminUnseen]).toEqual(['انجام نشد: نشد', 3])
  delete server['/admin/alerts/seen']
  server['/admin/alerts?kind=%D9%BE%D9%86%D9%84'] = { unseen: 0 }
  server['/admin/home'] = { needs: { total: 2 } }
  await tap('.adm-primary')
  expect([sent.length, S.adminUnseen, S.adminNeed, $('.adm-sh-f')!.hidden, $('.adm-none')!.textContent]).toEqual([
    2,
    0,
    2,
    true,
    'هنوز هشداری ثبت نشده',
  ])
})

test('an alert that is tapped over a changed form asks first, and Back leads to the form', async () => {
  Object.assign(server, { '/pay/info': {}, '/admin/alerts': {} })
  await adminRewardSheet()
  await type('#rwWords', 'بیا')
  openAlerts('')
  expect(await reply(false)).toContain('ذخیره نشده')
  expect($<HTMLTextAreaElement>('#rwWords')!.value).toBe('بیا')
  openAlerts('')
  await reply(true)
  expect($('.adm-sh-t')!.textContent).toBe('هشدارهای سیستم')
  admBack()
  await settle()
  expect($('#rwWords')).not.toBeNull()
})
