// Who speaks in a group. This reads only the receivers' own levels: a whole report five times a second would cost too much.
import { $ } from '../../core/dom'
import { Call, join, type CallPeer } from '../call'

const EVERY_MS = 200
const LOUD = 0.04
/** Short pauses between words keep the mark. */
const PAUSE_MS = 700

const spoke = new WeakMap<CallPeer, number>()

function level({ pc }: CallPeer): number {
  const voice = pc?.getReceivers().find(({ track }) => track.kind === 'audio')
  return Math.max(0, ...(voice?.getSynchronizationSources().map(({ audioLevel }) => audioLevel ?? 0) ?? []))
}

function mark(): void {
  for (const peer of Call.peers.values()) {
    if (!peer.muted && level(peer) > LOUD) spoke.set(peer, Date.now())
    $(`#callUI [data-tile="${peer.id}"]`)?.classList.toggle('speaking', Date.now() - (spoke.get(peer) ?? 0) < PAUSE_MS)
  }
}

function startSpeakerWatch(): void {
  Call.spkTimer ??= setInterval(mark, EVERY_MS)
}

function stopSpeakerWatch(): void {
  if (Call.spkTimer) clearInterval(Call.spkTimer)
  Call.spkTimer = null
}

join({ startSpeakerWatch, stopSpeakerWatch })
