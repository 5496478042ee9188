import { expect, test, vi } from 'vitest'
import { atOwnPace } from './pace'

test('of a thousand small events about the same thing the first and the newest are drawn, and each other thing once', async () => {
  vi.useFakeTimers()
  const drawn: string[] = []
  const react = (id: number, emoji: string): unknown =>
    atOwnPace('reaction:updated', { id }, () => drawn.push(`${id} ${emoji}`))
  for (let time = 0; time < 1000; time++) react(1, `${time}`)
  react(2, 'a')
  react(2, 'b')
  expect(drawn, 'the first one at once').toEqual(['1 0'])
  // What isn't small never waits.
  atOwnPace('message:new', {}, () => drawn.push('message'))
  await vi.runAllTimersAsync()
  expect(drawn).toEqual(['1 0', 'message', '1 999', '2 b'])
  vi.useRealTimers()
})

test('most of the time is left to whoever uses the app, and one that never ends holds up nobody', async () => {
  vi.useFakeTimers()
  const begun: number[] = []
  const slow = (): Promise<void> =>
    new Promise(done => {
      begun.push(performance.now())
      setTimeout(done, 100)
    })
  for (let user_id = 0; user_id < 3; user_id++) atOwnPace('presence', { user_id }, slow)
  await vi.runAllTimersAsync()
  expect(begun[1]! - begun[0]!).toBeGreaterThanOrEqual(400)
  atOwnPace('presence', { user_id: 4 }, () => new Promise(() => undefined))
  const next = vi.fn()
  atOwnPace('presence', { user_id: 5 }, next)
  await vi.advanceTimersByTimeAsync(5000)
  expect(next).toHaveBeenCalled()
  vi.useRealTimers()
})
