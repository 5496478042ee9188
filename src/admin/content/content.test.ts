import { afterEach, expect, test, vi } from 'vitest'
import { $, $$ } from '../../core/dom'
import { api, ApiError } from '../../core/net/api'
import { FAQ_DEFAULT } from '../../core/words/guide'
import { save, settle, type } from '../kit/kit.fixture'
import { adminAppsSheet, admLinksPayload, admLinksRows, placeIcons } from './app-links'
import { adminBannerSheet } from './banner'
import { adminAnnounceSheet } from './broadcast'
import { adminHelpSheet } from './help'
import { adminNotifSheet } from './reminders'
import { adminStartFlowSheet } from './start-flow'
import { adminTestSheet } from './test-account'
import { adminVersionSheet } from './version'

vi.mock('../../core/net/api', async load => ({ ...(await load<object>()), api: vi.fn() }))
const server = vi.mocked(api)
afterEach(() => {
  for (const layer of $$('.sheet-overlay, .ui-confirm, .toast')) layer.remove()
})

/** The server's answers by path; what was posted is read afterwards. */
function answers(given: Record<string, unknown>): void {
  server.mockReset().mockImplementation(async path => given[path] ?? {})
}
const posted = (path = '/admin/settings'): unknown[] =>
  server.mock.calls
    .filter(([asked, options]) => asked === path && options?.method === 'POST')
    .map(([, options]) => options!.body)

const TOOLS: [
  name: string,
  open: () => Promise<unknown>,
  given: Record<string, unknown>,
  change: () => void,
  sent: unknown,
][] = [
  [
    'help: the app’s own questions are sent only once they were touched',
    adminHelpSheet,
    { '/shop/info': {}, '/config': { reseller_perks: ['ارزان'] } },
    () => type('#hpPerks input', 'ارزان‌تر'),
    { reseller_perks: 'ارزان‌تر' },
  ],
  [
    'version: Persian digits',
    adminVersionSheet,
    { '/config': { version: '2.0.0', min_app_build: '' } },
    () => type('#vsMin', '۲.۰.۰'),
    { min_app_build: '2.0.0' },
  ],
  [
    'the test account',
    adminTestSheet,
    { '/test-account': { enabled: true, mb: 200, hours: 24, max: 0 } },
    () => type('#tsMb', '۳۰۰'),
    { test_mb: '300' },
  ],
  [
    'notices: the ladder as it is shown',
    adminNotifSheet,
    { '/admin/notif-settings': { notif_expiry_ladder: '6,24,72' } },
    () => $('[data-cd-x="24"]')!.click(),
    { notif_expiry_ladder: '72,6' },
  ],
]
test.each(TOOLS)('%s; nothing is sent without a change', async (_, open, given, change, sent) => {
  const { admListEvents } = await import('../kit')
  admListEvents()
  answers(given)
  await open()
  expect([await save(), posted()]).toEqual(['saved', []])
  await open()
  change()
  expect([await save(), posted()]).toEqual(['saved', [sent]])
})

test.each<[string, () => Promise<unknown>, Record<string, unknown>, () => void]>([
  ['عددی', adminTestSheet, { '/test-account': { mb: 100, hours: 24, max: 2 } }, () => type('#tsMax', '0')],
  ['1.9.110', adminVersionSheet, { '/config': {} }, () => type('#vsBuy', '1.9.110.5.1')],
  ['2.0.0', adminVersionSheet, { '/config': {} }, () => type('#vsMin', '2.0')],
  ['۰ تا ۲۳', adminNotifSheet, {}, () => type('#ntFrom', '24')],
  ['هر سؤال جواب', adminHelpSheet, {}, () => type('#hpFaq textarea', '')],
  [
    '۰٫۳ و ۳۰',
    adminStartFlowSheet,
    { '/admin/start-flow': { flow: {}, defaults: {}, gates: {} } },
    () => type('#sfDelay', '0.2'),
  ],
  [
    'https://',
    adminAppsSheet,
    { '/shop/info': { app_links: { ios: [{ name: 'A', url: 'http://old' }] } } },
    () => type('#dlApps [data-f="url"]', 'http://new'),
  ],
])('refused: %s', async (words, open, given, change) => {
  answers(given)
  await open()
  change()
  const said = await save()
  expect(said).toContain(words === 'عددی' ? 'دست‌کم ۱ بار' : words)
  expect(posted()).toEqual([])
})

test.each([
  ['2.0.9', '2.0.9', 'همه'],
  ['2.0.10', '2.0.9', 'اندروید'],
])(
  'a least build that isn’t out yet (page %s, package %s) would shut people out, so it asks',
  async (page, apk, whom) => {
    answers({ '/config': { min_app_build: '2.0.0', client_build: page, apk_build: apk } })
    await adminVersionSheet()
    type('#vsMin', '2.0.10')
    // Less grave, and not what is asked about.
    type('#vsBuy', '2.0.11')
    await save()
    expect($('.ui-confirm')!.textContent).toContain(`اپ برای ${whom} بسته شود؟`)
    $('.ui-confirm [data-no]')!.click()
    await settle()
    type('#vsMin', '2.0.9')
    type('#vsBuy', '')
    expect([await save(), posted()]).toEqual(['saved', [{ min_app_build: '2.0.9' }]])
  },
)

test('a new banner is sent to everybody, so it asks; taking it away doesn’t', async () => {
  answers({ '/shop/info': { banner: { text: 'قدیم', kind: 'warn' } } })
  await adminBannerSheet()
  type('#bnText', 'تازه')
  await save()
  $('.ui-confirm [data-no]')!.click()
  await settle()
  expect(posted()).toEqual([])
  type('#bnText', ' ')
  expect([await save(), posted()]).toEqual(['saved', [{ banner_text: '' }]])
})

test('help starts with what customers read', async () => {
  answers({})
  await adminHelpSheet()
  expect($$('#hpFaq [data-li]')).toHaveLength(FAQ_DEFAULT.length)
})

test('links keep their platforms, the old single address, and pictures by the app’s name', () => {
  const rows = admLinksRows(
    { ios: [{ name: 'V2Box', url: 'https://b' }], android: [{ url: '' }] },
    { android: 'https://a', ios: 'https://b' },
  )
  expect(rows.map(({ p, name, url }) => [p, name, url])).toEqual([
    ['android', 'دانلود', 'https://a'],
    ['ios', 'V2Box', 'https://b'],
  ])
  expect(JSON.parse(admLinksPayload(rows))).toEqual({
    android: [{ name: 'دانلود', url: 'https://a', icon: '' }],
    ios: [{ name: 'V2Box', url: 'https://b', icon: '' }],
    windows: [],
    mac: [],
  })

  const row = { p: 'ios', url: 'https://b', own: '' }
  expect(
    placeIcons(
      [
        { ...row, name: 'V2-Box', icon: '/uploads/new', drawnIcon: '', drawnName: 'V2Box' },
        { ...row, name: 'Foxray 2', icon: '/uploads/fox', drawnIcon: '/uploads/fox', drawnName: 'Foxray' },
        { ...row, name: 'Gone', icon: '', drawnIcon: '/uploads/x', drawnName: 'Gone' },
      ],
      { foxray: '/uploads/fox', gone: '/uploads/x' },
    ),
  ).toEqual({ v2box: '/uploads/new', foxray: '/uploads/fox', foxray2: '/uploads/fox' })
})

test('two admins in the download links: a link that the other has just put right isn’t replaced unseen', async () => {
  const links = (url: string): Record<string, unknown> => ({
    '/shop/info': { app_links: { ios: [{ name: 'A', url }] } },
  })
  answers(links('https://dead'))
  await adminAppsSheet()
  answers(links('https://alive'))
  type('#dlApps [data-f="name"]', 'B')
  expect([await save(), posted()]).toEqual([
    expect.stringContaining('مدیرِ دیگری هم این‌ها را عوض کرده: برنامه‌ها («https://alive»، بدونِ «https://dead»)'),
    [],
  ])
})

test('an app’s new picture is saved, too, when the links are left meanwhile', async () => {
  answers({ '/shop/info': { app_links: { ios: [{ name: 'A', url: 'https://a' }] } } })
  await adminAppsSheet()
  $('#dlApps .adm-icon')!.dataset.v = '/uploads/new'
  type('#dlApps [data-f="url"]', 'https://b')
  $('.adm-primary')!.click()
  $('.sheet-overlay')!.remove()
  await settle()
  expect(posted('/admin/app-icons')).toEqual([{ app_icons: { a: '/uploads/new' } }])
})

test('two admins in the notes on a release: lines that the other has just written stay', async () => {
  answers({ '/config': { version: '2.0.1', changelog: ['سریع‌تر شد'] } })
  await adminVersionSheet()
  answers({ '/config': { version: '2.0.1', changelog: ['سریع‌تر شد', 'امن‌تر شد'] } })
  type('#vsLog [data-f="t"]', 'c')
  expect([await save(), posted()]).toEqual([expect.stringContaining('تغییرات نسخه («امن‌تر شد»)'), []])
})

test('what one has saved oneself, though the answer got lost, isn’t taken for another admin’s', async () => {
  answers({ '/config': { version: '2.0.1', changelog: ['a'] } })
  await adminVersionSheet()
  type('#vsLog [data-f="t"]', 'b')
  const answered = server.getMockImplementation()!
  server.mockImplementation(async (path, options) => {
    if (options?.method === 'POST') throw new ApiError('دیر', { timeout: true })
    return answered(path, options)
  })
  await save()
  answers({ '/config': { version: '2.0.1', changelog: ['b'] } })
  type('#vsLog [data-f="t"]', 'c')
  expect(await save()).toBe('saved')
})

test('two admins in the messages at the start: a card that the other has just switched off stays off', async () => {
  const flow = (reward: boolean): Record<string, unknown> => ({
    '/admin/start-flow': {
      flow: { max: 2, delay: 1, gap: 1, items: { reward: { on: reward } } },
      defaults: {},
      gates: {},
    },
  })
  answers(flow(true))
  await adminStartFlowSheet()
  answers(flow(false))
  type('#sfMax', '3')
  expect([await save(), posted('/admin/start-flow')]).toEqual([
    'saved',
    [
      expect.objectContaining({
        flow: expect.objectContaining({ max: 3, items: expect.objectContaining({ reward: { on: false } }) }),
      }),
    ],
  ])
})

test('only the count of the newest audience is shown, and it stands in the question', async () => {
  const counts: ((answer: object) => void)[] = []
  server.mockReset().mockImplementation((path, options) =>
    path.endsWith('audiences')
      ? Promise.resolve({ counts: { all: 6 }, history: [] })
      : (options!.body as { dry?: number }).dry
        ? new Promise(resolve => {
            counts.push(resolve)
          })
        : Promise.resolve({ sent: 3, targeted: 4 }),
  )
  await adminAnnounceSheet()
  $('#bcAud [data-k="never"]')!.click()
  counts[1]!({ would_send: 3 })
  await settle()
  counts[0]!({ would_send: 900 })
  await settle()
  expect($('#bcReach')!.textContent).toContain('۳ نفر')
  type('#bcB', 'سلام')
  await save()
  expect($('.ui-confirm')!.textContent).toContain('۳ نفر')
  $('.ui-confirm [data-yes]')!.click()
  $('.adm-primary')!.click()
  await settle()
  expect(posted('/admin/broadcast').filter(body => !(body as { dry?: number }).dry)).toEqual([
    { title: '', body: 'سلام', audience: 'never', channel: false, important: false, key: expect.any(String) as string },
  ])

  // A post in the channel reaches also those who get no notifications.
  $('#bcAud [data-k="channel"]')!.click()
  counts.at(-1)!({ would_send: 0 })
  await settle()
  expect($('#bcReach')!.textContent).toContain('۶ نفر')
})
