// What one link's statistics say: how good it is, and how much of our picture and voice fits through it.
import type { CallPeer } from '../call'

declare module '../call' {
  interface CallPeer {
    /** How far our sound and picture are held back on this link: 0 for not at all, up to 3. */
    tier: number
    /** Readings in a row that wanted a worse tier, and a better one. */
    worse?: number
    better?: number
    /** Readings since the last better tier, and how many good ones the next one takes. */
    climbed?: number
    patience?: number
    /** Until then the estimate of the link still tells of the voice alone. */
    voiceUntil?: number
    /** Packets at the last reading. */
    packets?: { received: number; lost: number }
  }
}

export interface Reading {
  /** Seconds to there and back. */
  trip?: number | undefined
  /** What the way is thought to carry, in bit/s. */
  room?: number | undefined
  /** Of our packets, how many didn't arrive: 0 to 1. */
  lost?: number | undefined
  /** Packets that came from them, and those that didn't. */
  received: number
  missing: number
  /** The same of the sound alone, where there is any. */
  heard?: { received: number; missing: number }
  frames: number
}

type Entry = Partial<
  RTCIceCandidatePairStats &
    RTCInboundRtpStreamStats &
    RTCTransportStats & { fractionLost: number; roundTripTime: number }
>

export function readLink(stats: RTCStatsReport): Reading {
  const reading: Reading = { received: 0, missing: 0, frames: 0 }
  let theirTrip: number | undefined, way: string | undefined
  stats.forEach((entry: Entry) => {
    way ??= entry.selectedCandidatePairId
  })
  stats.forEach((entry: Entry) => {
    // Ways that were tried or used before stay nominated, with figures of old.
    if (entry.type === 'candidate-pair' && (way ? entry.id === way : entry.nominated)) {
      reading.room = entry.availableOutgoingBitrate || reading.room
      reading.trip = entry.currentRoundTripTime ?? reading.trip
    } else if (entry.type === 'remote-inbound-rtp') {
      reading.lost = Math.max(reading.lost ?? 0, entry.fractionLost ?? 0)
      theirTrip = entry.roundTripTime ?? theirTrip
    } else if (entry.type === 'inbound-rtp') {
      const received = entry.packetsReceived ?? 0
      const missing = Math.max(0, entry.packetsLost ?? 0)
      reading.received += received
      reading.missing += missing
      if (entry.kind === 'audio')
        reading.heard = {
          received: (reading.heard?.received ?? 0) + received,
          missing: (reading.heard?.missing ?? 0) + missing,
        }
      reading.frames += entry.framesDecoded ?? 0
    }
  })
  reading.trip ??= theirTrip
  return reading
}

/** What a link is thought to carry hardly grows past what a tier lets out: each `room` lies below that, or nobody would ever get out of the tier. */
const LIMITS = [
  { tier: 3, room: 130_000, lost: 0.12, trip: 0.8 },
  { tier: 2, room: 300_000, lost: 0.05, trip: 0.45 },
  { tier: 1, room: 500_000, lost: 0.02, trip: 0.25 },
]

/**
 * The tier that a link calls for; nothing when there is nothing to go on.
 * What it is thought to carry only grows with what is sent. So it says nothing while no picture is sent (`cap` 0),
 * nor when there is room enough for all that the call's own cap lets out.
 */
export function linkTier({ trip, room, lost }: Reading, cap: number): number | undefined {
  if (trip === undefined && lost === undefined && !room) return undefined
  const narrow = cap && room && room <= cap * 1.3 ? room : Infinity
  return LIMITS.find(limit => narrow < limit.room || (lost ?? 0) > limit.lost || (trip ?? 0) > limit.trip)?.tier ?? 0
}

const PATIENCE = 5
const MOST_PATIENCE = 40
/** A better tier that was lost again so soon had come too early. */
const TOO_EARLY = 30

/** One reading's worth towards a tier: down fast, up slowly, and slower after each climb in vain, so that it doesn't swing. True when it moved. */
export function stepTier(peer: CallPeer, wanted: number | undefined): boolean {
  if (wanted === undefined) return false
  const { tier, patience = PATIENCE, climbed = TOO_EARLY } = peer
  peer.climbed = climbed + 1
  peer.worse = wanted > tier ? (peer.worse ?? 0) + 1 : 0
  peer.better = wanted < tier ? (peer.better ?? 0) + 1 : 0
  // A link that falls off a cliff drowns in what is still sent.
  if (wanted === 3 && tier < 3) peer.tier = 3
  else if (peer.worse >= 2) peer.tier = Math.min(wanted, tier + 2)
  else if (peer.better >= patience) peer.tier = tier - 1
  if (peer.tier === tier) return false
  if (peer.tier < tier) peer.climbed = 0
  else peer.patience = climbed < TOO_EARLY ? Math.min(patience * 2, MOST_PATIENCE) : PATIENCE
  peer.worse = peer.better = 0
  return true
}

const ESTIMATE_GROWS_MS = 5000

/** For a camera that has just opened. */
export function restartTier(peer: CallPeer): void {
  Object.assign(peer, {
    tier: Math.max(2, peer.tier),
    worse: 0,
    better: 0,
    voiceUntil: performance.now() + ESTIMATE_GROWS_MS,
  })
}

/** One to three bars, by what the last moments brought. */
export function linkQuality(peer: CallPeer, { trip, heard, received, missing }: Reading): number {
  const now = heard ?? { received, missing }
  const before = peer.packets
  peer.packets = { received: now.received, lost: now.missing }
  const came = Math.max(0, now.received - (before?.received ?? 0))
  const lost = Math.max(0, now.missing - (before?.lost ?? 0))
  const share = lost / (came + lost || 1)
  if ((!came && trip === undefined) || (trip ?? 0) > 0.6 || share > 0.08) return 1
  return (trip ?? 0) > 0.3 || share > 0.03 ? 2 : 3
}
