// One note sounds at a time, and all of them at the speed that was chosen last.
import { $$ } from '../../core/dom'
import { deviceMemory } from '../../core/device'
import { S } from '../../core/state'
import { speedLabel, VOICE_SPEED_KEY } from './note-memory'

/** The voice note that plays once its file is here: the one that was asked for last, files come in any order. */
export const awaited = { id: 0 }

/** Pauses every note but those given, also one that would begin by itself. Silent previews go on. */
export function stopOtherNotes(spareAudio?: HTMLAudioElement, spareVideo?: HTMLVideoElement): void {
  awaited.id = 0
  if (S._npAudio !== spareAudio) S._npAudio?.pause()
  for (const video of $$<HTMLVideoElement>('#messages .vnote > video')) {
    if (video === spareVideo || (video.muted && video.loop)) continue
    video.pause()
    video.parentElement!.classList.remove('playing')
  }
}

export function setVoiceSpeed(speed: number): void {
  deviceMemory.set(VOICE_SPEED_KEY, String(speed))
  if (S._npAudio) S._npAudio.playbackRate = speed
  for (const button of $$('.voice > .speed, #nowPlaying > .speed')) button.textContent = speedLabel(speed)
}

/** Seconds; 0 while nobody knows. What a browser records doesn't say how long it is, its message does. */
export function lengthOf({ duration, dataset }: HTMLMediaElement): number {
  return Number.isFinite(duration) && duration > 0 ? duration : Number(dataset.dur) || 0
}
