import { afterEach, expect, test, vi } from 'vitest'
import { loadInTurn } from './late'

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
