// A link that breaks is looked after until it is whole again, or its call over.
import { inTurn, restartIce } from './links'
import { isCurrent } from './peers'
import { noteCall } from '../life/killed'
import { S } from '../../core/state'
import { Call, isGroupCall, join, steps, type CallPeer } from '../call'

declare module '../call' {
  interface CallPeer {
    /** Packets that have come, and when the last one did. */
    heard?: number
    heardAt?: number
    /** Restarts asked for since then, and when the last one was. */
    asked?: number
    askedAt?: number
    /** Since when the link has been broken, by the page's own clock. */
    brokenAt?: number | undefined
  }
}

/** The server holds a place for 60 seconds; a link that fails takes some 15 to say so. */
const END_MS = 45_000
const SILENT_MS = { polite: 5000, first: 2500 }
const ASK_AGAIN_MS = 5000

const mayRestart = (peer: CallPeer): boolean => peer.modern || Call.caller

function stop(timer: ReturnType<typeof setTimeout> | null): null {
  if (timer) clearTimeout(timer)
  return null
}

function onPeerState(peer: CallPeer): void {
  if (!isCurrent(peer) || !peer.pc) return
  const state = peer.pc.connectionState
  if (state === 'connected') {
    peer.connected = true
    peer.brokenAt = undefined
    peer.failTimer = stop(peer.failTimer)
    steps.markConnected()
    noteCall()
    steps.updateTile(peer)
    steps.applyBitrates()
    if (!isGroupCall()) steps.setCallNote('')
  } else if (state === 'failed' || state === 'disconnected') {
    peer.brokenAt ??= performance.now()
    steps.updateTile(peer)
    if (state === 'failed') scheduleIceRestart(peer)
    if (!isGroupCall() && peer.connected) steps.setCallNote('اتصال ضعیف است — در حال اتصالِ دوباره…')
    peer.failTimer ??= setTimeout(() => lookBack(peer), END_MS)
  }
}

function lookBack(peer: CallPeer): void {
  peer.failTimer = null
  // In a group only this link is down; the server says when the person has left.
  if (isCurrent(peer) && !isGroupCall() && !peer.away && peer.pc?.connectionState === 'failed')
    steps.endCall('link lost')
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
