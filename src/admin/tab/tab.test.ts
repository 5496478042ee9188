import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { RealtimeLink } from '../../chats/types'
import { tell } from '../../core/announce'
import { $, $$, appRoot } from '../../core/dom'
import { element, fill, html } from '../../core/markup'
import { api, ApiError } from '../../core/net/api'
import { S } from '../../core/state'
import { readOnceBack, registerTools } from '../kit'
import type { AdminOverview } from '../types'
import { admFetchHome, updateAdminBadge } from './badge'
import { adminDashHtml, adminSparkPoints } from './dashboard'
import { renderAdminTab } from './tab'

vi.mock('../../core/net/api', async original => ({ ...(await original<object>()), api: vi.fn() }))
const openTopups = vi.fn()
registerTools({ adminTopupsSheet: openTopups, adminRunbookSheet: vi.fn() })

const passes = (ms = 0): Promise<unknown> => vi.advanceTimersByTimeAsync(ms)
const clients = {
  seen: 0,
  total_users: 9,
  on_latest: 0,
  versions: [],
  online: 1,
  vpn_on: 0,
  vpn_starting: 0,
  push_reach: 0,
  outdated_reachable: 2,
  nudge_daily: false,
}
let overview: AdminOverview, answers: Record<string, () => unknown>

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 4, 15, 12) })
  overview = { counts: { topups: 3, total: 5 } }
  answers = {
    '/admin/users': () => ({ users: [] }),
    '/admin/overview': () => overview,
    '/admin/clients': () => clients,
    '/admin/notify-outdated': () => ({ sent: 2 }),
  }
  vi.mocked(api).mockImplementation(async path => answers[path]!())
  S.tab = 'admin'
  delete S.adminSeg
  delete S.adminOverview
  delete S.adminUsers
  fill(
    appRoot,
    html`
      <b data-admin-badge></b>
      <main></main>
    `,
  )
})
afterEach(() => {
  clearInterval(S.adminTimer)
  vi.useRealTimers()
  for (const one of $$('.toast')) one.remove()
})
const view = (): HTMLElement => $('main')!
const text = (given?: AdminOverview): string =>
  element(html`
    <div>${adminDashHtml(given)}</div>
  `).textContent
const asked = (path: string): number => vi.mocked(api).mock.calls.filter(([one]) => one === path).length

test('work is called done only when nothing waits; what waits is named', () => {
  expect(text({ counts: { total: 0 } })).toContain('همهٔ کارها رسیدگی شده')
  for (const [counts, words] of [
    [{ recovery: 3, total: 3 }, 'بازیابیِ رمز۳'],
    [{ total: 2 }, '۲ کار منتظر است'],
  ] as const) {
    expect(text({ counts })).toContain(words)
    expect(text({ counts })).not.toContain('همهٔ کارها')
  }
})

test('what the server leaves out counts as nothing, and no disk is no full disk', () => {
  expect(text()).toMatch(/همهٔ کارها رسیدگی شده(?!.*دیسک)/)
  expect(text({ kpis: { revenue_7d: 0 } })).not.toContain('۷ روز')
  expect([84, 85].map(disk => text({ health: { disk } }).includes('رو به اتمام'))).toEqual([false, true])
  expect(text({ health: { disk: 40 } })).toMatch(/💾 دیسک۴۰٪/)
  expect(text({ health: { disk: 40, disk_free_gb: 60, disk_total_gb: 100 } })).toContain('۶۰ گیگ آزاد از ۱۰۰')
})

test('the line of the last fortnight rises on the days that brought money', () => {
  const heights = (d: string): string[] =>
    adminSparkPoints([{ d, v: 900 }])
      .split(' ')
      .filter(point => !point.endsWith(',24.0'))
  expect(heights('2026-05-15')).toEqual(['100.0,4.0'])
  expect(heights('2026-05-12')).toEqual(['76.9,4.0'])
  expect(heights('2026-05-01')).toEqual([])
})

test('the page stays fresh while it is on screen, keeps the keyboard’s place, and rests when it is left', async () => {
  S.adminSeg = 'unheard of'
  renderAdminTab(view())
  await passes()
  expect($('[data-k="dash"]')!.getAttribute('aria-selected')).toBe('true')
  const row = (): HTMLElement => $('[data-tool="aTopups"]')!
  row().focus()
  overview = { counts: { topups: 4, total: 120 } }
  await passes(5000)
  expect([row().textContent, document.activeElement, $('[data-admin-badge]')!.textContent]).toEqual([
    'درخواست شارژ۴',
    row(),
    '۹۹+',
  ])
  row().click()
  expect(openTopups).toHaveBeenCalledOnce()

  $('[data-k="system"]')!.click()
  expect($$('#admPane .tile').map(tile => tile.id)).toEqual(['aRunbook'])
  const before = asked('/admin/overview')
  S.tab = 'home'
  await passes(20_000)
  expect(asked('/admin/overview')).toBe(before)
})

test('the tools stand though nothing could be read; figures and people offer another try, and come by themselves once the network is back', async () => {
  const cut = (): never => {
    throw new ApiError('قطع')
  }
  Object.assign(answers, { '/admin/overview': cut, '/admin/users': cut })
  renderAdminTab(view())
  await passes()
  expect([!!$('#admPane [data-retry]'), !!$('.revenue')]).toEqual([true, false])
  $('[data-k="system"]')!.click()
  $('#aRunbook')!.click()
  $('[data-k="users"]')!.click()
  await passes()
  expect(!!$('#admUserList [data-retry]')).toBe(true)

  Object.assign(answers, { '/admin/overview': () => overview, '/admin/users': () => ({ users: [] }) })
  readOnceBack()
  dispatchEvent(new Event('online'))
  await passes(3000)
  expect($('#admUserList')!.textContent).toBe('کاربری پیدا نشد')
  $('[data-k="dash"]')!.click()
  await passes(5000)
  expect(!!$('.revenue')).toBe(true)

  // The line was silent, and never called away: the realtime link notices first that it speaks again.
  delete S.adminUsers
  answers['/admin/users'] = cut
  $('[data-k="users"]')!.click()
  await passes()
  answers['/admin/users'] = () => ({ users: [] })
  let speaks = (): void => {
    /* set below */
  }
  tell('onLink', {
    on: (_: string, told: () => void) => {
      speaks = told
    },
  } as unknown as RealtimeLink)
  speaks()
  await passes(3000)
  expect($('#admUserList')!.textContent).toBe('کاربری پیدا نشد')
})

test('those who lag behind are told once, though the page is drawn anew meanwhile', async () => {
  let told = (): void => {
    /* set below */
  }
  answers['/admin/notify-outdated'] = () =>
    new Promise(resolve => {
      told = () => resolve({ sent: 2 })
    })
  renderAdminTab(view())
  await passes()
  $('[data-tell]')!.click()
  await passes(5000)
  expect([$('[data-tell]')!.textContent, $<HTMLButtonElement>('[data-tell]')!.disabled]).toEqual([
    'در حال ارسال…',
    true,
  ])
  $('[data-tell]')!.click()
  told()
  await passes()
  expect([asked('/admin/notify-outdated'), $('.toast')!.textContent]).toEqual([1, 'به ۲ نفر اطلاع داده شد'])
})

test('of two answers about what waits, the one to the newer question counts, whichever comes first', async () => {
  const late: ((home: unknown) => void)[] = []
  answers['/admin/home'] = () =>
    new Promise(resolve => {
      late.push(resolve)
    })
  S.adminUnseen = 2
  const readings = [admFetchHome(), admFetchHome()]
  await passes()
  late[1]!({ needs: { total: 7 } })
  late[0]!({ needs: { total: 3 } })
  expect((await Promise.all(readings)).map(home => home?.needs?.total)).toEqual([undefined, 7])
  expect([S.adminNeed, S.adminUnseen, $('[data-admin-badge]')!.textContent]).toEqual([7, 0, '۷'])
  S.adminUnseen = 2
  updateAdminBadge()
  expect($('[data-admin-badge]')!.textContent).toBe('۹')
  answers['/admin/home'] = () => ({ state: {} })
  await admFetchHome()
  expect(S.adminNeed).toBe(7)
})
