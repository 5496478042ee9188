import { expect, test, vi } from 'vitest'
import type { Chat, Typist } from '../chats/types'
import { S } from '../core/state'
import { rest, voiceRec } from './recording/recorders'
import { tellWhileBusy, throttledTyping, typingLabel } from './typing'

type One = [name: string, action: Typist['action']]

test.each<[Chat['type'], One[], string]>([
  ['private', [], ''],
  ['private', [['رضا', 'voice']], 'در حال ضبط صدا'],
  ['group', [['رضا کریمی', 'typing']], 'رضا در حال نوشتن'],
  ['group', [[' ', 'upload']], 'یک نفر در حال ارسال فایل'],
  [
    'group',
    [
      ['رضا', 'voice'],
      ['مینا راد', 'voice'],
    ],
    'رضا و مینا در حال ضبط صدا',
  ],
  [
    'group',
    [
      ['رضا', 'typing'],
      ['مینا', 'voice'],
    ],
    'رضا و مینا در حال نوشتن',
  ],
  [
    'group',
    [
      ['a', 'typing'],
      ['b', 'typing'],
      ['c', 'typing'],
    ],
    '۳ نفر در حال نوشتن',
  ],
  ['private', [['x', 'dancing' as never]], 'در حال نوشتن'],
])('in a %s chat %j reads "%s"', (type, busy, label) => {
  S.typing = new Map([[1, new Map(busy.map(([name, action], id) => [id, { name, action } as Typist]))]])
  expect(typingLabel({ id: 1, type })).toBe(label)
})

test('however fast somebody types, the others hear of it every few seconds', () => {
  vi.useFakeTimers()
  const emit = vi.fn()
  Object.assign(S, { activeChat: { id: 1 }, socket: { emit, connected: true } })
  for (let ms = 0; ms < 6000; ms += 100) {
    throttledTyping()
    vi.advanceTimersByTime(100)
  }
  expect(emit.mock.calls).toEqual(Array.from({ length: 3 }, () => ['typing', { chat_id: 1 }]))
  vi.useRealTimers()
})

test('the others hear of a recording as long as it lasts; then nothing wakes any more', () => {
  vi.useFakeTimers()
  const emit = vi.fn()
  Object.assign(S, { activeChat: { id: 1 }, socket: { connected: true, volatile: { emit } } })
  voiceRec.recording = true
  tellWhileBusy()
  tellWhileBusy()
  vi.advanceTimersByTime(6000)
  rest(voiceRec)
  vi.advanceTimersByTime(6000)
  expect(emit.mock.calls).toEqual(Array.from({ length: 2 }, () => ['typing', { chat_id: 1, action: 'voice' }]))
  expect(vi.getTimerCount()).toBe(0)
  vi.useRealTimers()
})
