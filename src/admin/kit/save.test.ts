import { expect, test } from 'vitest'
import { ApiError } from '../../core/net/api'
import { admErr, failedWords } from './save'

test.each([
  ['a refusal', admErr('موجودی کافی نیست'), 'انجام نشد: موجودی کافی نیست'],
  [
    'an answer that never came',
    new ApiError('دیر', { timeout: true }),
    'سرور دیر جواب داد — قبل از تلاش دوباره، وضعیت را بررسی کن',
  ],
  [
    'a connection that was cut after sending',
    new ApiError('قطع', { offline: true, sent: true }),
    'سرور دیر جواب داد — قبل از تلاش دوباره، وضعیت را بررسی کن',
  ],
  ['a phone without a network', new ApiError('قطع', { offline: true, sent: false }), 'انجام نشد: قطع'],
  [
    'a gateway’s error page',
    new ApiError('دیر', { status: 502 }),
    'سرور دیر جواب داد — قبل از تلاش دوباره، وضعیت را بررسی کن',
  ],
  ['what was told already', new ApiError('', { handled: true }), ''],
])('%s: nobody is told that it failed when nobody knows', (_, failure, words) => {
  expect(failedWords(failure)).toBe(words)
})
