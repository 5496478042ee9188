import { expect, test } from 'vitest'
import { changesOf, clashesOf, inOrder, maskCode, newId, wrongCard } from './card-editing'
import { servedCard } from './served-card'

test('what two people change in one card is told apart: only the same field is in dispute', () => {
  const seen = { title: 'الف', tag: undefined as string | undefined, fields: [1] }
  const changes = changesOf({ title: 'الف', tag: '', fields: [1] }, { title: 'ب', tag: '', fields: [1, 2] })
  expect(changes).toEqual({ title: 'ب', fields: [1, 2] })
  expect(clashesOf(changes, seen, { ...seen, tag: 'داغ' })).toEqual([])
  expect(clashesOf(changes, seen, { ...seen, title: 'ج', fields: [1, 2] })).toEqual(['title'])
})

test('a new order keeps what came meanwhile and forgets what is gone', () => {
  expect(inOrder([{ id: 'a' }, { id: 'new' }, { id: 'b' }], ['b', 'gone', 'a'])).toEqual([
    { id: 'b' },
    { id: 'a' },
    { id: 'new' },
  ])
  expect(newId([], 'o')).toMatch(/^o[0-9a-z]{7}$/)
})

test.each([
  ['AB12', '••••'],
  ['ABCDEF', '••••••'],
  ['ABCDEFG', 'ABC•EFG'],
  ['ABC0123456789012345XYZ', 'ABC••••••••XYZ'],
])('%s shows as %s', (code, masked) => {
  expect(maskCode(code)).toBe(masked)
})

test.each<[Parameters<typeof wrongCard>[0], RegExp | undefined]>([
  [{ title: ' ' }, /نام/],
  [{ title: 'a', fee_usd: 1000, rate: 1000 }, undefined],
  [{ title: 'a', fee_usd: 1000.5 }, /کارمزد/],
  [{ title: 'a', rate: 999 }, /نرخ/],
  [{ title: 'a', fee_usd: '', rate: '' }, undefined],
  [{ title: 'a', fields: [{ id: 'f', label: 'کشور', type: 'select', required: true, choices: [] }] }, /«کشور»/],
])('%j: %s', (card, wrong) => {
  if (wrong) expect(wrongCard(card)).toMatch(wrong)
  else expect(wrongCard(card)).toBeUndefined()
})

test('a card is served with what is on, has a price and is left', () => {
  const shop = { rate: 60_500, fee: 1.5, stock: (id: string) => (id === 'few' ? 0 : undefined), ready: () => 2 }
  const card = {
    id: 'a',
    title: 'الف',
    on: true,
    kind: 'code',
    mode: 'buy',
    options: [
      { id: 'usd', title: 'دلاری', usd: 20 },
      { id: 'few', title: 'تمام', toman: 790_000 },
      { id: 'off', title: 'خاموش', toman: 5000, on: false },
      { id: 'none', title: 'بی‌قیمت' },
      { id: 'codes', title: 'کد', toman: 5000, qmin: 3, qmax: 3, empty: 'soldout' },
    ],
  } as const
  const price = (more: object, figures = shop): unknown[] =>
    servedCard({ ...card, options: [...card.options], ...more }, figures).options.map(({ id, price, soldout }) => [
      id,
      price,
      soldout,
    ])
  expect(price({})).toEqual([
    ['usd', 1_301_000, false],
    ['few', 790_000, true],
    ['codes', 5000, true],
  ])
  expect(price({ round: 10_000, fee_usd: 0, rate: 70_000 })[0]).toEqual(['usd', 1_400_000, false])
  expect(price({}, { ...shop, rate: 0 }).length).toBe(2)
  expect(price({ mode: 'chat' })).toEqual([])
})
