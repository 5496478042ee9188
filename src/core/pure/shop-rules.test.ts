import { expect, test } from 'vitest'
import { fieldErr, goodsRows, norm, total } from './shop-rules'

const dollars = (usd: number, fee = 0): Parameters<typeof total>[1] => ({ fixed: 0, usd, fee, price: 7000 })

test.each<[fx: number, round: number, option: ReturnType<typeof dollars>, count: unknown, price: number]>([
  [61_234, 1000, dollars(9.99, 0.5), 1, 643_000],
  [61_234, 10_000, dollars(9.99, 0.5), 1, 650_000],
  [61_234, 1000, dollars(9.99, 0.5), 3, 1_866_000],
  [70_000, 1000, dollars(1.15), 1, 81_000],
  [100_000, 5000, dollars(5, 1), 3, 1_600_000],
  [60_000, 1000, dollars(20, 1.5), 1, 1_290_000],
  [60_000, 1000, { ...dollars(3, 1), fixed: 250_000 }, 3, 750_000],
  [0, 1000, dollars(3), 2.7, 14_000],
  [70_000, 1000, dollars(1.15), 0, 81_000],
  [70_000, 1000, dollars(1.15), 'many', 81_000],
  [70_000, 1000, dollars(1.15), -3, 81_000],
])('at %i Toman in steps of %i, %j × %s costs %i', (fx, round, option, count, price) => {
  expect(total({ fx, round }, option, count)).toBe(price)
})

test.each([
  ['email', 'a@b.co', 'a@b.c sara@example'],
  ['phone', '۰۹۱۲ ۱۲۳ ۴۵۶۷|(0912) 123-4567|+98912123456', '0912abc 123456'],
  ['number', '۱٬۲۳۴|1,234.5|3/4', '1.5.2 یک'],
  ['url', 'example.com|HTTPS://a.example/x', 'example http://'],
  ['select', 'آمریکا', 'ترکیه America'],
  ['text', 'هر چیزی', ''],
])('a field for %s takes %s, not %s', (type, right, wrong) => {
  const field = { type, required: true, choices: ['آمریکا'] }
  for (const value of right.split('|')) expect(fieldErr(field, ` ${value} `), value).toBe('')
  for (const value of ['  ', ...wrong.split(' ').filter(Boolean)]) expect(fieldErr(field, value), value).not.toBe('')
  expect(fieldErr({ ...field, required: false }, ' ')).toBe('')
})

test('goods fall into rows; codes and links with a colon stay whole', () => {
  expect(goodsRows(`کدِ اول: XK4D\r\n\nPIN：12\nAB:34\nhttps://a.example\n${'ک'.repeat(33)}: ۱`)).toEqual([
    { label: 'کدِ اول', value: 'XK4D' },
    { label: 'PIN', value: '12' },
    { label: '', value: 'AB:34' },
    { label: '', value: 'https://a.example' },
    { label: '', value: `${'ک'.repeat(33)}: ۱` },
  ])
})

test('letters of both keyboards, marks and digits are one for the search', () => {
  expect(norm(' كتابِ  ي۱۲ ')).toBe(norm('کتاب ی12'))
})
