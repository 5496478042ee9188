import { beforeEach, expect, test, vi } from 'vitest'
import { S, type User } from '../state'

/** The module as after a reload of this tab. */
async function reloaded(id = 5): Promise<typeof import('./order-key').orderKey> {
  vi.resetModules()
  const { S } = await import('../state')
  S.me = { id } as User
  return (await import('./order-key')).orderKey
}

beforeEach(() => { vi.useFakeTimers({ toFake: ['Date'] }); sessionStorage.clear(); S.me = null })

test('one purchase keeps its key, through a reload too, until it has landed', async () => {
  let orderKey = await reloaded()
  const key = orderKey('buy:1')
  expect(key).toMatch(/^[a-z0-9]+-\d+-\d+$/)
  expect(parseInt(key, 36)).toBe(Date.now())
  expect(orderKey('buy:2')).not.toBe(key)
  orderKey = await reloaded()
  expect(orderKey('buy:1')).toBe(key)
  expect((await reloaded(6))('buy:1'), 'another account').not.toBe(key)
  orderKey = await reloaded()
  orderKey.done('buy:1')
  expect(orderKey('buy:1')).not.toBe(key)
})

test('a damaged store counts as an empty one', async () => {
  sessionStorage.setItem('order_keys:5', '{}')
  expect((await reloaded())('buy:1')).toMatch(/-/)
})

test('next month’s renewal is a new one', async () => {
  const orderKey = await reloaded()
  const key = orderKey('renew:1')
  vi.advanceTimersByTime(86_400_000)
  expect(orderKey('renew:1')).toBe(key)
  vi.advanceTimersByTime(1)
  expect((await reloaded())('renew:1')).not.toBe(key)
})

test('without storage and a secure generator a key still holds for the page’s life', async () => {
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => { throw new Error('full') })
  vi.spyOn(crypto, 'getRandomValues').mockImplementation(() => { throw new Error('none') })
  const orderKey = await reloaded()
  expect(orderKey('a')).toBe(orderKey('a'))
  expect(orderKey('a')).not.toBe(orderKey('b'))
})
