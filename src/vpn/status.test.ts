import { expect, it, vi } from 'vitest'
import { $, $$ } from '../core/dom'
import { vpnErrorSheet } from './error-sheet'
import type { Phase } from './phases'
import { countryFlag, vpnBytes, vpnLook, vpnReason, vpnStatusLine } from './status'

it.each([
  [{ phase: 'measuring', step: 'download', done: 7, total: 5 }, 'در حال امتحانِ سرعتِ بهترین‌ها… (۵ از ۵)'],
  [{ phase: 'measuring', step: 'ping' }, 'در حال پیدا کردن بهترین سرور…'],
  [{ phase: 'connecting', consent: true }, 'منتظرِ اجازهٔ VPN…'],
  [{ phase: 'dancing' as Phase }, 'وصل شو'],
  [undefined, 'وصل شو'],
] as const)('%o', (now, words) => expect(vpnStatusLine(now).text).toBe(words))

it('traffic flows while servers change and on a weak link', () => {
  expect(['weak', 'switching', 'offline', 'searching', 'error'].map(vpnLook)).toEqual([
    'connected',
    'connected',
    'connecting',
    'connecting',
    'idle',
  ])
})

it.each([
  [0, '۰ B'],
  [1023, '۱۰۲۳ B'],
  [1536, '۱٫۵ KB'],
  [104_857_600, '۱۰۰ MB'],
  [1_073_741_824, '۱٫۰ GB'],
  [-5, '۰ B'],
  [NaN, '۰ B'],
])('%d bytes', (bytes, words) => expect(vpnBytes(bytes).join(' ')).toBe(words))

it.each([
  ['', ''],
  ['connection reset', 'اتصال به مشکل خورد'],
  ['کانفیگ پذیرفته نشد: unknown cipher: rc4-md5', 'کانفیگ پذیرفته نشد'],
  ['اجازه نبود: از تنظیمات', 'اجازه نبود: از تنظیمات'],
])('of the failure "%s" people read "%s"', (failure, words) => expect(vpnReason(failure)).toBe(words))

it('shows only flags that it is sure of', () => {
  expect([countryFlag('de'), countryFlag('ZZ'), countryFlag(undefined)]).toEqual(['🇩🇪', '', ''])
})

it('without a shell the sheet of a failure says so, and what is copied holds the message', async () => {
  const writeText = vi.fn(async () => {
    /* taken */
  })
  vi.stubGlobal('navigator', { clipboard: { writeText } })
  vpnErrorSheet('<b>نشد</b>')
  expect($('.sheet')!.textContent).toContain('<b>نشد</b>')
  expect($$('.row-end').map(value => value.textContent)).toEqual([
    '❌',
    '❌',
    '❌',
    '❌ هنوز داده نشده',
    '? · اندروید API ۰',
  ])
  $('[data-copy]')!.click()
  await vi.waitFor(() => expect($('.toast')!.textContent).toBe('کپی شد — برای پشتیبانی بفرست'))
  expect(writeText).toHaveBeenCalledWith(expect.stringMatching(/^\{"msg":"<b>نشد<\/b>","app":"[\d.]+"\}$/))
  vi.unstubAllGlobals()
})
