// A link that breaks is looked after until it is whole again, or its call over.
import { inTurn, restartIce } from './links'
import { isCurrent } from './peers'
import { noteCall } from '../life/killed'
import { S } from '../../core/state'
import { Call, join, steps, type CallPeer } from '../call'

declare module '../call' {
  interface CallPeer {
    /** Packets that have come, and when the last one did. */
    heard?: number
    heardAt?: number
    /** Restarts asked for since then, and when the last one was. */
    asked?: number
    askedAt?: number
  }
}

/** As long as the server keeps somebody's place. */
const END_MS = 60_000
const SILENT_MS = { polite: 5000, first: 2500 }
const ASK_AGAIN_MS = 5000
const BROKEN_NOTE = 'اتصال ضعیف است — در حال اتصالِ دوباره…'

const mayRestart = (peer: CallPeer): boolean => peer.modern || Call.caller

function onPeerState(peer: CallPeer): void {
  if (!isCurrent(peer) || !peer.pc) return
  const state = peer.pc.connectionState
  if (state === 'connected') {
    peer.connected = true
    steps.markConnected()
    noteCall()
    steps.updateTile(peer)
    steps.applyBitrates()
    // A camera may have been opened before this side was allowed to offer it.
    steps.renegotiate(peer)
  } else if (state === 'failed' || state === 'disconnected') {
    steps.updateTile(peer)
    if (state === 'failed') scheduleIceRestart(peer)
  }
}

/** A call in which we have had no link to anybody for so long is over: nobody expects their microphone to come alive again. */
export function watchLinks(): void {
  const now = performance.now()
  const peers = [...Call.peers.values()]
  if (!peers.length || peers.some(({ pc }) => pc?.connectionState === 'connected')) {
    Call.brokenAt = 0
    if (Call.note?.text === BROKEN_NOTE) steps.setCallNote('')
  } else if (now - (Call.brokenAt ||= now) >= END_MS) steps.endCall('link lost')
  else if (!Call.note && !Call.flashTimer) steps.setCallNote(BROKEN_NOTE)
}

/** The polite side waits whether the other one's restart helps. */
function scheduleIceRestart(peer: CallPeer): void {
  if (peer.retryTimer || !mayRestart(peer)) return
  peer.retryTimer = setTimeout(
    () => {
      peer.retryTimer = null
      if (isCurrent(peer) && !peer.away && peer.pc && peer.pc.connectionState !== 'connected')
        inTurn(peer, () => restartIce(peer))
    },
    peer.modern && peer.polite ? 3000 : 300,
  )
}

/** A link on which nothing arrives is dead, long before its state says so: the network has changed. */
export function watchSilence(peer: CallPeer, packets: number): void {
  const now = performance.now()
  if (packets !== peer.heard) return void Object.assign(peer, { heard: packets, heardAt: now, asked: 0 })
  const { heardAt = now, asked = 0, askedAt = 0 } = peer
  // Somebody whose microphone is gone is silent too: each restart in vain waits longer for the next.
  if (!peer.connected || peer.away || !S.socket?.connected || !mayRestart(peer)) return
  if (
    now - heardAt < (peer.polite ? SILENT_MS.polite : SILENT_MS.first) ||
    now - askedAt < ASK_AGAIN_MS * 2 ** Math.max(0, asked - 2)
  )
    return
  Object.assign(peer, { asked: asked + 1, askedAt: now })
  inTurn(peer, () => restartIce(peer))
}

join({ onPeerState, scheduleIceRestart })
