// A page that comes back to the screen: the system may have ended its microphone and camera, and broken its links.
import { $ } from '../../core/dom'
import { Call, inCall, join, steps } from '../call'

const BROKEN = new Set<string>(['disconnected', 'failed'])

async function reviveCall(): Promise<void> {
  const { local, gen } = Call
  if (!inCall() || Call.status === 'incoming' || !local) return
  if (local.getTracks().some(track => track.readyState === 'ended')) {
    try {
      await steps.reacquireLocal()
      if (Call.gen === gen) steps.setCallNote('')
    } catch {
      if (Call.gen === gen) steps.setCallNote('برای برگشتِ صدا اینجا را بزن', () => void reviveCall())
    }
  }
  if (Call.gen !== gen) return
  for (const peer of Call.peers.values()) {
    // One that still negotiates for the first time is left alone: a second offer makes older apps hang up.
    if (peer.connected && !peer.away && peer.pc && (BROKEN.has(peer.pc.connectionState) || BROKEN.has(peer.pc.iceConnectionState))) steps.kickPeer(peer)
  }
}

/** Fails when neither can be opened again. */
async function reacquireLocal(): Promise<void> {
  const stream = Call.local
  if (!stream) return
  const route = Call.routes?.get(Call.route)
  const opened = await navigator.mediaDevices.getUserMedia({
    audio: route ? { deviceId: route } : true,
    ...stream.getVideoTracks().length && { video: { facingMode: Call.facing } },
  })
  for (const track of opened.getTracks()) {
    if (Call.local !== stream) {
      track.stop()
      continue
    }
    const old = stream.getTracks().find(one => one.kind === track.kind)
    if (old) {
      track.enabled = old.enabled
      stream.removeTrack(old)
      old.stop()
    }
    stream.addTrack(track)
    for (const { asender, vsender } of Call.peers.values()) {
      void (track.kind === 'audio' ? asender : vsender)?.replaceTrack(track).catch(() => { /* its link is closed */ })
    }
  }
  const self = $<HTMLVideoElement>('#localMedia')
  if (Call.local === stream && self) self.srcObject = stream
}

join({ reviveCall, reacquireLocal })
