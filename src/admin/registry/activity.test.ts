import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { playOthers } from '../../../tests/helpers/others'
import { app } from '../../core/app'
import { $, $$, appRoot } from '../../core/dom'
import { fill, html } from '../../core/markup'
import { api, ApiError } from '../../core/net/api'
import { admSheet, registerTools } from '../kit'
import { adminUserActivity } from './activity-tab'
import { adminActivitySheet } from './activity'
import type { ActivityEntry, ActivityPage } from './log-lines'

vi.mock('../../core/net/api', async original => ({ ...(await original<object>()), api: vi.fn() }))
playOthers(app)
app.daySepLabel = at => `روزِ ${at}`
const openFile = vi.fn()
registerTools({ adminUserSheet: openFile })

const NOON = new Date(2026, 4, 5, 12).getTime() / 1000
const DAY = 86_400
const entry = (at: number, more: Partial<ActivityEntry> = {}): ActivityEntry => ({ at, text: 'وارد شد', ...more })
const answer = (page: ActivityPage): void => {
  vi.mocked(api).mockResolvedValueOnce(page)
}
const paths = (): string[] => vi.mocked(api).mock.calls.map(([path]) => path)
const passes = (ms = 0): Promise<unknown> => vi.advanceTimersByTimeAsync(ms)
const end = (): string => $('.adm-log-end')!.textContent
const lines = (): string[] => $$('.adm-log').map(line => line.textContent.replace(/^•/, ''))

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  vi.resetAllMocks()
  for (const layer of $$('.sheet-overlay, .ui-confirm, .toast')) layer.remove()
})

test('pages join, also within one day; a line says each fact once', async () => {
  // As before Chrome 113 and iOS 17.
  Object.defineProperty(URLSearchParams.prototype, 'size', { configurable: true, value: undefined })
  answer({
    next: 9,
    items: [
      entry(NOON, { user: { id: 4, display_name: 'سارا' }, device: 'Firefox · ویندوز', ip: '1.2.3.4' }),
      entry(NOON - 60, { text: 'از 1.2.3.4 آمد', ip: '1.2.3.4', sys: true }),
    ],
  })
  answer({ items: [entry(NOON - 120, { by: { username: 'boss' } }), entry(NOON - DAY, { text: '<b>x</b>' })] })
  adminActivitySheet()
  await passes(50)
  expect(paths()).toEqual(['/admin/activity', '/admin/activity?before=9'])
  expect($$('.adm-day').map(day => day.textContent)).toEqual([`روزِ ${NOON}`, `روزِ ${NOON - DAY}`])
  expect(lines()).toEqual([
    'سارا وارد شد۱۲:۰۰ · Firefox · ویندوز · IP 1.2.3.4',
    'از 1.2.3.4 آمد۱۱:۵۹ · خودکار',
    'وارد شد۱۱:۵۸ · توسطِ مدیر @boss',
    '<b>x</b>۱۲:۰۰',
  ])
  expect(end()).toBe('۴ رویداد — همین بود')
})

test('from a person’s file one comes back to the log as one left it', async () => {
  vi.mocked(api).mockResolvedValue({ items: [entry(NOON, { user: { id: 4, display_name: 'سارا' } })] })
  openFile.mockImplementation(() => admSheet({ title: 'پرونده' }))
  adminActivitySheet()
  $('.chip[data-k="money"]')!.click()
  const search = $<HTMLInputElement>('.adm-views input')!
  search.value = 'سارا'
  search.dispatchEvent(new Event('input'))
  await passes(400)
  $('[data-person] bdi')!.click()
  await passes()
  expect([openFile.mock.lastCall, $('.adm-sh-t')!.textContent]).toEqual([[{ id: 4 }], 'پرونده'])
  const before = paths().at(-1)
  $('[data-adm-back]')!.click()
  await passes()
  expect([paths().at(-1), paths().length]).toEqual([before, 4])
  expect([$<HTMLInputElement>('.adm-views input')!.value, $('.chip[aria-pressed="true"]')!.dataset.k]).toEqual([
    'سارا',
    'money',
  ])
})

test('another kind drops what is still on its way; a failed page is asked for again', async () => {
  let late: (page: ActivityPage) => void
  vi.mocked(api)
    .mockReturnValueOnce(
      new Promise<ActivityPage>(resolve => {
        late = resolve
      }),
    )
    .mockRejectedValueOnce(new ApiError('قطع است'))
  adminActivitySheet({ id: 3, username: 'sara', display_name: 'سارا' })
  $('.chip[data-k="money"]')!.click()
  late!({ items: [entry(NOON)] })
  await passes()
  expect([lines(), end()]).toEqual([[], 'قطع است — دوباره'])
  answer({ items: [] })
  $('.adm-log-end button')!.click()
  await passes()
  expect([paths().at(-1), end()]).toEqual(['/admin/users/3/activity?kind=money', 'چیزی با این فیلتر پیدا نشد'])
})

test('a search that finds nothing reads thirty pages more, then offers to go on', async () => {
  vi.mocked(api).mockResolvedValue({ items: [], next: 5 })
  adminActivitySheet()
  await passes(2000)
  expect(api).toHaveBeenCalledTimes(31)
  $('.adm-log-end button')!.click()
  await passes(2000)
  expect(api).toHaveBeenCalledTimes(62)
})

test('keeping the log for a shorter time asks first, and reads it anew', async () => {
  answer({ items: [entry(NOON)], keep_days: 60 })
  adminActivitySheet()
  await passes()
  const choice = $<HTMLSelectElement>('.adm-keep select')!
  expect([...choice.options].map(option => option.value).join()).toBe('30,60,90,180,365,730')
  const choose = async (days: number, reply?: string): Promise<void> => {
    choice.value = String(days)
    choice.dispatchEvent(new Event('change'))
    await passes()
    $$('.ui-confirm button')
      .find(button => button.textContent === reply)
      ?.click()
    await passes()
  }
  await choose(30, 'انصراف')
  expect([choice.value, paths()]).toEqual(['60', ['/admin/activity']])
  vi.mocked(api).mockRejectedValueOnce(new ApiError('نشد'))
  await choose(365)
  expect(choice.value).toBe('60')
  vi.mocked(api).mockResolvedValue({ items: [] })
  await choose(30, 'بله، کوتاه کن')
  expect(vi.mocked(api).mock.calls.slice(-2)).toEqual([
    ['/admin/activity/settings', { method: 'POST', body: { keep_days: 30 } }],
    ['/admin/activity'],
  ])
})

test('a person’s file shows their devices and last deeds, and leads to all of them', async () => {
  fill(
    appRoot,
    html`
      <div id="act"></div>
    `,
  )
  answer({ items: [entry(NOON, { by: { username: 'boss' } })], next: 1 })
  const sessions = [{ device: 'Mozilla/5.0 (X11; Linux) Firefox/125.0', ip: '1.2.3.4', last_active: NOON }]
  adminUserActivity(3, $('#act'), { user: { id: 3, username: 'sara' }, sessions })
  await passes()
  expect($('#act')!.textContent).toMatch(
    /دستگاه‌ها \(۱\).*Firefox · لینوکسIP 1\.2\.3\.4 · آخرین فعالیت.*توسط مدیر @boss.*قدیمی‌تر‌ها/,
  )
  answer({ items: [] })
  $('[data-full-log]')!.click()
  await passes()
  expect([paths().at(-1), $('.adm-sh-t')!.textContent]).toEqual(['/admin/users/3/activity', 'لاگِ فعالیت @sara'])
})
