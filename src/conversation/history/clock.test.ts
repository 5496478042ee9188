import { afterEach, expect, test, vi } from 'vitest'
import { isAlive, learnClock } from './clock'
import type { Message } from '../types'

afterEach(() => { vi.useRealTimers() })

test('whoever corrects a phone that was a day behind keeps messages whose time is not up', () => {
  const DAY = 86_400, now = 1_800_000_000, lasts = { expires_at: now + DAY / 2 } as Message
  vi.useFakeTimers({ toFake: ['Date'] })
  for (const behind of [DAY, 0, -DAY]) {
    vi.setSystemTime((now - behind) * 1000)
    learnClock(now)
    expect([isAlive(lasts), isAlive({ expires_at: now - 9 } as Message)]).toEqual([true, false])
  }
})
