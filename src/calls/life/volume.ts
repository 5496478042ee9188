// What a call moves over the network. Calls across the border count against the month's volume, and the server adds up what is reported here.
import { fmtSize } from '../../core/format'
import { S } from '../../core/state'
import { Call, join, steps, type CallPeer } from '../call'

declare module '../call' {
  interface CallPeer {
    /** By candidate pair, the bytes of this link that have been counted. */
    _pb?: Map<string, number>
  }
}

const USAGE_EVERY_MS = 15_000

/** Pairs are counted one by one: after a restart of the link a new one begins at 0. */
function linkUsage(peer: CallPeer, stats: RTCStatsReport): void {
  const counted = (peer._pb ??= new Map<string, number>())
  let grown = 0
  stats.forEach((entry: RTCIceCandidatePairStats) => {
    if (entry.type !== 'candidate-pair') return
    const bytes = (entry.bytesSent ?? 0) + (entry.bytesReceived ?? 0)
    const before = counted.get(entry.id) ?? 0
    if (bytes <= before) return
    grown += bytes - before
    counted.set(entry.id, bytes)
  })
  if (grown) Call.usage.set(peer.id, (Call.usage.get(peer.id) ?? 0) + grown)
}

/** Running totals of the whole call. */
function reportUsage(force = false): void {
  const { room, usage, usageAt } = Call
  const now = Date.now()
  if (!room || !usage.size || (!force && now - usageAt < USAGE_EVERY_MS)) return
  Call.usageAt = now
  const peers = Object.fromEntries([...usage].map(([id, bytes]) => [id, Math.round(bytes)]))
  S.socket?.emit('call:usage', {
    room,
    bytes: Math.round([...usage.values()].reduce((sum, bytes) => sum + bytes, 0)),
    peers,
  })
}

/** Repeats are harmless, and cover one that got lost. */
function reportMedia(): void {
  const up = [...Call.peers.values()].some(({ pc }) => pc && ['connected', 'completed'].includes(pc.iceConnectionState))
  if (Call.room && up) S.socket?.emit('call:media', { room: Call.room })
}

export function warnOfLimit({ bytes = 0 }: { bytes?: number }): void {
  const words = 'حجمِ این ماهت رو به پایان است'
  steps.callFlash(bytes > 0 ? `${words} — ${fmtSize(bytes)} مانده` : words)
}

join({ linkUsage, reportUsage, reportMedia })
