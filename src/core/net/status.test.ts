import { beforeEach, expect, test, vi } from 'vitest'
import { app } from '../app'
import { isOffline, needNet, netFail, netOk, onNet } from './status'

const notices: boolean[] = []
const flush = vi.fn(() => Promise.reject(new Error('no link')))
onNet(() => {
  throw new Error('a subscriber of its own trouble')
})
onNet(offline => notices.push(offline))

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  netOk()
  notices.length = 0
  flush.mockClear()
  app.outboxFlush = flush
})

test('requests decide: told once when they stop arriving and once when one arrives, which sends what waits', () => {
  netFail()
  netFail()
  expect([isOffline(), document.body.classList.contains('is-offline')]).toEqual([true, true])
  expect(needNet()).toBe(true)
  expect(document.body.textContent).toContain('📴 این کار به اینترنت نیاز دارد')
  netOk()
  netOk()
  expect(notices).toEqual([true, false])
  expect(flush).toHaveBeenCalledOnce()
  expect([isOffline(), document.body.classList.contains('is-offline'), needNet('خرید')]).toEqual([false, false, false])
})

test('without a radio one lucky answer does not make the app online', () => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  dispatchEvent(new Event('offline'))
  netOk()
  expect([isOffline(), ...notices]).toEqual([true, true])
})
