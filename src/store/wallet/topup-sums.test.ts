import { expect, test } from 'vitest'
import { presetsOf, rialFor, rialOf, tomanOf, tomanShort } from './topup-sums'

test.each([
  ['123456', 123_456],
  ['۱۲۳۴۵۶', 123_456],
  ['١٢٣٤٥٦', 123_456],
  ['۱۲۳٬۴۵۶', 123_456],
  ['1,234,560', 1_234_560],
  ['۱،۲۳۴،۵۶۰', 1_234_560],
  ['1.234.560', 1_234_560],
  ['\u200F۱۰۰ ۰۰۰', 100_000],
  ['۱۲۳۴۵۶٫۹', 123_456],
  ['12.5', 12],
  ['', 0],
  ['-500000', 0],
  ['1e9', 0],
  ['۵۰ هزار', 0],
])('"%s" is %d Rial', (typed, rial) => {
  expect(rialOf(typed)).toBe(rial)
})

test('Rial and Toman', () => {
  expect(tomanOf(123_456)).toBe(12_345)
  expect(rialFor(7250.4, {})).toBe(100_000)
  expect(rialFor(25_000.2, {})).toBe(250_010)
  expect(rialFor(25_000, { min_topup: 30_000 })).toBe(300_000)
  expect(presetsOf({ min_topup: 60_000, topup_presets: [] })).toEqual([100_000, 200_000, 500_000])
  expect(presetsOf({ topup_presets: [5000, 70_000] })).toEqual([70_000])
  expect([1_500_000, 1_000_000, 1_050_000, 200_000, 12_500].map(tomanShort)).toEqual([
    '۱٫۵ میلیون',
    '۱ میلیون',
    '۱۰۵۰ هزار',
    '۲۰۰ هزار',
    '۱۲,۵۰۰',
  ])
})
