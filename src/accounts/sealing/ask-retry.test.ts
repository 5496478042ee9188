import { expect, test, vi } from 'vitest'
import { e2eeAskRetry } from './ask-retry'
import { fakeServer } from '../keys/server.fixture'
import type { Message } from '../../conversation/types'

test('a lost request for keys that fit is repeated until the server has it', async () => {
  vi.useFakeTimers()
  const asked = fakeServer({ '/e2ee/retry': () => (asked.length > 1 ? {} : undefined) })
  e2eeAskRetry({ id: 5, sender_id: 9, created_at: Date.now() / 1000 } as Message)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(asked.map(({ body }) => body.ids)).toEqual([[5], [5]])
  vi.useRealTimers()
})

test('several that hang at once don’t go on repeating side by side', async () => {
  vi.useFakeTimers()
  const asked: string[] = []
  vi.stubGlobal('fetch', (path: string) => {
    if (path.endsWith('/e2ee/retry')) asked.push(path)
    return new Promise((_, lose) => {
      setTimeout(() => lose(new TypeError('silence')), 15_000)
    })
  })
  for (const id of [6, 7]) {
    e2eeAskRetry({ id, sender_id: 9, created_at: Date.now() / 1000 } as Message)
    await vi.advanceTimersByTimeAsync(3000)
  }
  expect(asked).toHaveLength(2)
  await vi.advanceTimersByTimeAsync(35_000)
  expect(asked).toHaveLength(3)
  vi.useRealTimers()
})
