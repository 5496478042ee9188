import { expect, test } from 'vitest'
import { linkQuality, linkTier, readLink, stepTier, type Reading } from './quality'
import type { CallPeer } from '../call'

const reading = (given: Partial<Reading>): Reading => ({
  received: 0,
  missing: 0,
  frames: 0,
  lost: 0,
  trip: 0.05,
  ...given,
})

test.each([
  ['a good link', {}, 800_000, 0],
  ['nothing known yet', { lost: undefined, trip: undefined }, 800_000, undefined],
  ['the small estimate of a voice call', { room: 90_000 }, 0, 0],
  ["a group's own cap keeps the estimate small", { room: 560_000 }, 400_000, 0],
  ['a narrow link with a picture', { room: 110_000 }, 800_000, 3],
  // What a good link was thought to carry while its picture was held to each tier.
  ['out of the smallest picture', { room: 195_000 }, 800_000, 2],
  ['out of half the size', { room: 425_000 }, 800_000, 1],
  ['back to the full size', { room: 650_000 }, 800_000, 0],
  ['loss counts without a picture too', { room: 90_000, lost: 0.06 }, 0, 2],
  ['a slow one', { trip: 0.3 }, 800_000, 1],
])('%s', (_, given, cap, tier) => {
  expect(linkTier(reading(given), cap)).toBe(tier)
})

test('quality falls fast, rises one step after five good readings, and never swings', () => {
  const peer = { tier: 0 } as CallPeer
  const after = (...wanted: (number | undefined)[]): number[] =>
    wanted.map(tier => {
      stepTier(peer, tier)
      return peer.tier
    })
  expect(after(2, 0, 2, 0)).toEqual([0, 0, 0, 0])
  expect(after(2, 2)).toEqual([0, 2])
  expect(after(3)).toEqual([3])
  expect(after(0, 0, 0, 0, undefined, 0, 0)).toEqual([3, 3, 3, 3, 3, 2, 2])
  expect(after(2, 0, 0, 0, 0, 0)).toEqual([2, 2, 2, 2, 2, 1])
  // That was too early: the next climb takes twice as long.
  expect(after(2, 2, ...Array<number>(10).fill(0)).slice(1)).toEqual([...Array<number>(10).fill(2), 1])
})

test('only the way in use counts, not one that was tried or left', () => {
  const way = (id: string, trip: number, rest = {}): [string, object] => [
    id,
    { id, type: 'candidate-pair', nominated: true, currentRoundTripTime: trip, ...rest },
  ]
  const stats = new Map([
    way('old', 0.1),
    way('now', 0.8, { availableOutgoingBitrate: 50_000 }),
    way('spare', 0.1),
    ['t', { type: 'transport', selectedCandidatePairId: 'now' }],
  ])
  expect(readLink(stats as unknown as RTCStatsReport)).toMatchObject({ trip: 0.8, room: 50_000 })
})

test('the bars tell of the last moments, and of the voice where there is one', () => {
  const peer = {} as CallPeer
  const bars = (audio: [number, number], trip = 0.05): number =>
    linkQuality(
      peer,
      readLink(
        new Map([
          ['a', { type: 'inbound-rtp', kind: 'audio', packetsReceived: audio[0], packetsLost: audio[1] }],
          ['v', { type: 'inbound-rtp', kind: 'video', packetsReceived: 100, packetsLost: 900 }],
          ['p', { type: 'candidate-pair', nominated: true, currentRoundTripTime: trip }],
        ]) as unknown as RTCStatsReport,
      ),
    )
  expect([bars([1000, 500]), bars([1100, 500]), bars([1200, 505]), bars([1300, 505], 0.7)]).toEqual([1, 3, 2, 1])
})
