import { expect, test } from 'vitest'
import type { ServiceCard, ServiceOption } from '../types'
import { Choice } from './choice'

const option = (id: string, more: Partial<ServiceOption> = {}): ServiceOption => ({
  id,
  title: id,
  fixed: 0,
  usd: 1,
  fee: 0,
  qmin: 1,
  qmax: 5,
  price: 100_000,
  soldout: false,
  instant: false,
  ...more,
})
const card = (fx: number, options = [option('a'), option('b', { badge: 'پیشنهادِ ما', qmax: 3 })]): ServiceCard => ({
  id: 'c',
  title: 'کارت',
  kind: 'code',
  mode: 'buy',
  options,
  fx,
  round: 1000,
})

test('a total that the server names counts for that option and number, until the shelf itself has another', () => {
  const choice = new Choice(card(100_000), 'a')
  const [a] = choice.card.options
  choice.change(a, 2)
  expect(choice.refused({ price: 230_000 })).toContain('نرخِ جدیدِ دلار')
  expect(choice.price).toBe(230_000)
  choice.change(a, 3)
  expect(choice.price).toBe(300_000)
  choice.change(a, 2)
  // The shelf still answers what it did: the buyer agrees to the server's price, and isn't stopped again.
  expect([choice.take(card(100_000)), choice.price]).toEqual(['', 230_000])
  expect([choice.take(card(115_000)), choice.price]).toEqual(['', 230_000])
  expect([choice.take(card(120_000)), choice.price]).toEqual([expect.stringContaining('نرخِ جدیدِ دلار'), 240_000])
})

test('what is sold out meanwhile makes room for what is still there, or for nothing', () => {
  const choice = new Choice(card(100_000))
  expect(choice.option!.id).toBe('b')
  choice.change(choice.option, 3)
  choice.refused({ left: 2, soldout: false })
  expect([choice.option!.id, choice.count]).toEqual(['b', 2])
  choice.refused({ left: 0, soldout: true })
  expect(choice.option!.id).toBe('a')
  expect(choice.take(card(100_000, [option('a', { soldout: true })]))).toBe('این گزینه تمام شد')
  expect([choice.option, choice.price]).toEqual([undefined, null])
})
