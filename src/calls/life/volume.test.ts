import { afterEach, expect, test, vi } from 'vitest'
import './volume'
import { S } from '../../core/state'
import { Call, resetCall, steps, type CallPeer } from '../call'

afterEach(() => {
  resetCall()
  vi.useRealTimers()
})

const stats = (pairs: Record<string, [sent: number, received: number]>): RTCStatsReport =>
  new Map<string, object>([
    ['sound', { type: 'inbound-rtp', bytesReceived: 1e6 }],
    ...Object.entries(pairs).map(
      ([id, [bytesSent, bytesReceived]]) => [id, { id, type: 'candidate-pair', bytesSent, bytesReceived }] as const,
    ),
  ])

test('running totals, also over a new way, at most every 15 seconds and once at the end', () => {
  vi.useFakeTimers()
  const emit = vi.fn<(event: string, usage: { bytes: number; peers: object }) => void>()
  const peer = { id: 2 } as CallPeer
  S.socket = { emit } as unknown as typeof S.socket
  Call.room = 'r'
  const read = (pairs: Parameters<typeof stats>[0], last = false): void => {
    steps.linkUsage(peer, stats(pairs))
    steps.reportUsage(last)
  }
  read({ a: [60, 40] })
  read({ a: [100, 100] })
  vi.advanceTimersByTime(15_000)
  // A restarted link counts from 0 on another pair.
  read({ a: [100, 100], b: [5, 5] })
  read({ b: [50, 50] }, true)
  expect(emit.mock.calls.map(([, { bytes, peers }]) => [bytes, peers])).toEqual([
    [100, { 2: 100 }],
    [210, { 2: 210 }],
    [300, { 2: 300 }],
  ])
})
