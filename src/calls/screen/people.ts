// The others on the call screen: their pictures, and what is amiss with them.
import { $, $$ } from '../../core/dom'
import { Call, isGroupCall, join, nameOf, type CallPeer } from '../call'

/** Whom the screen of a call between two is about. */
export function focusPeer(): CallPeer | undefined {
  return Call.peers.get(Call.peer ?? 0) ?? [...Call.peers.values()][0]
}

export function peerShowsVideo(peer?: CallPeer): boolean {
  return !!peer && peer.cam && peer.picture && !!peer.stream
}

/** Their browser can send the sound to another output. */
export const sinkSupported = 'setSinkId' in HTMLMediaElement.prototype

function attachPeerMedia(peer: CallPeer): void {
  const place = $<HTMLMediaElement>(`#callUI [data-media="${peer.id}"]`)
  if (place && peer.stream && place.srcObject !== peer.stream) {
    place.srcObject = peer.stream
    if (Call.sinkId && sinkSupported)
      void place.setSinkId(Call.sinkId).catch(() => {
        /* it stays where it is */
      })
    play(place)
  }
  updateTile(peer)
}

export function play(media: HTMLMediaElement): void {
  media.play()?.catch(() => {
    /* the browser plays it once it may */
  })
}

function tileState({ away, connected, pc }: CallPeer): { look?: 'weak' | 'wait'; text: string } {
  if (away) return { look: 'weak', text: 'در حال اتصالِ دوباره…' }
  if (!connected) return { look: 'wait', text: 'در حال اتصال…' }
  return pc && ['disconnected', 'failed'].includes(pc.connectionState)
    ? { look: 'weak', text: 'اتصال ضعیف…' }
    : { text: '' }
}

/** Spoken aloud when it changes, so it is only written then. */
export function write(place: Element | null | undefined, text: string): void {
  if (place && place.textContent !== text) place.textContent = text
}

function updateTile(peer: CallPeer): void {
  if (peer === focusPeer()) syncPeerView()
  const tile = $(`#callUI [data-tile="${peer.id}"]`)
  if (!tile) return
  const { look, text } = tileState(peer)
  for (const one of ['weak', 'wait']) tile.classList.toggle(one, one === look)
  tile.classList.toggle('has-video', Call.video && peerShowsVideo(peer))
  write($('.tile-state', tile), text)
  $('.tile-name > .icon', tile)!.toggleAttribute('hidden', !peer.muted)
}

/** A camera that is on, but hasn't sent anything yet, isn't off. */
function cameraOff({ cam, stream }: CallPeer): boolean {
  return !cam || (!!stream && !stream.getVideoTracks().some(({ readyState }) => readyState === 'live'))
}

function syncPeerView(): void {
  const screen = $('#callUI:not(.ended):not(.group)')
  const peer = focusPeer()
  if (!screen || isGroupCall()) return
  screen.classList.toggle('rv', Call.video && peerShowsVideo(peer))
  const off =
    peer && Call.t0 ? [peer.muted && 'میکروفون', Call.video && cameraOff(peer) && 'دوربین'].filter(Boolean) : []
  write($('#callPeerSt', screen), off.length ? `${off.join(' و ')}ِ ${nameOf(peer!.info)} خاموش است` : '')
}

export function playAll(screen: Element): void {
  for (const media of $$<HTMLMediaElement>('audio, video', screen)) if (media.srcObject && media.paused) play(media)
}

join({ attachPeerMedia, updateTile, syncPeerView })
