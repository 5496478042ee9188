import { afterEach, expect, test, vi } from 'vitest'
import { loadInTurn } from './late'
import { awaited } from './net/awaited'

afterEach(() => { vi.useRealTimers() })

test('rooms come one after the other, and neither a lost nor an unanswered one keeps the rest away', async () => {
  vi.useFakeTimers()
  const begun: string[] = []
  const room = (name: string, coming: () => Promise<unknown>) => (): Promise<unknown> => { begun.push(name); return coming() }
  void loadInTurn([
    room('lost', () => Promise.reject(new TypeError('no network'))),
    room('unanswered', () => new Promise(() => { /* a dead line */ })),
    room('last', () => Promise.resolve()),
  ])
  await vi.advanceTimersByTimeAsync(5000)
  expect(begun).toEqual(['lost', 'unanswered'])
  await vi.advanceTimersByTimeAsync(20_000)
  expect(begun).toEqual(['lost', 'unanswered', 'last'])
})

test('on a first visit a room that nobody asked for leaves the line to what somebody waits for', async () => {
  vi.useFakeTimers()
  const room = vi.fn(() => Promise.resolve())
  awaited.answers = 1
  void loadInTurn([room])
  await vi.advanceTimersByTimeAsync(30_000)
  expect(room).not.toHaveBeenCalled()
  awaited.answers = 0
  await vi.advanceTimersByTimeAsync(1000)
  expect(room).toHaveBeenCalledOnce()
})
