// Round video notes in the thread: silent and looping while they are in sight, with sound and larger after a tap.
import { app } from '../../core/app'
import { $, $$, reducedMotion } from '../../core/dom'
import { fmtDur } from '../../core/format'
import { html, nodes, type Markup } from '../../core/markup'
import { S } from '../../core/state'
import { busyButton } from '../../core/ui/busy'
import { I } from '../../core/ui/icons'
import { setXfer } from '../../core/ui/ring'
import { toast } from '../../core/ui/toast'
import { saveSharedItem } from '../saving/save-media'
import { whenNear } from '../viewing/near-screen'
import { audible } from './audible'
import { playNextNote, startOf } from './next-note'
import { isShut, NOT_PLAYED, noteFile, noteOf, UNREADABLE } from './note-file'
import { keepHeard } from './note-memory'
import { hideNowPlaying } from './now-playing'
import { lengthOf, stopOtherNotes } from './sounding'
import './players.css'

/** The first frame of many cameras is black. */
const FIRST_FRAME = '#t=0.1'
const GROWN_MS = 240
const IN_SIGHT = 0.6
const SAY = { soundOnly: 'این گوشی فقط صدایش را پخش می‌کند', save: 'ذخیرهٔ ویدیو' }

const videoOf = (box: HTMLElement): HTMLVideoElement => $<HTMLVideoElement>('video', box)!
const sounds = (video: HTMLVideoElement): boolean => !video.paused && !video.muted
/** Whether the video is a silent preview. */
const previews = (video: HTMLVideoElement): boolean => video.muted && video.loop

export function setupVnote(box: HTMLElement): void {
  const id = Number(box.dataset.id)
  if (!(id > 0)) return
  const video = videoOf(box)
  video.dataset.dur = box.dataset.dur
  video.muted = true
  wireVideo(box, video)
  startOf.set(box, () => start(box))
  box.onclick = event => {
    event.stopPropagation()
    tapped(box, video)
  }
  if (isShut(noteOf(box)))
    return face(
      box,
      html`
        🔒
      `,
    )
  loadWhenNear(box)
}

/** A tap may come soon, so its file comes before it is in sight. */
const loadWhenNear = whenNear(box => void load(box))

/** `refused`: the browser couldn't play it as it is. */
async function load(box: HTMLElement, refused = false): Promise<void> {
  const video = videoOf(box)
  if (box.classList.contains('loading') || (video.src && !refused)) return
  box.classList.add('loading')
  face(box, I.play)
  try {
    const whole = await noteFile(box, percent => setXfer(box, percent))
    const url = await audible(whole, refused)
    if (url !== whole) withoutPicture(box)
    else if (refused) throw new Error('unreadable video')
    video.src = url + FIRST_FRAME
    vnSilentWatch(box)
  } catch {
    video.removeAttribute('src')
    face(box, I.retry)
  } finally {
    box.classList.remove('loading')
    setXfer(box, 0)
  }
}

/** Older iPhones don't show what Android has filmed: another app on them may. */
function withoutPicture(box: HTMLElement): void {
  if (box.classList.contains('sound-only')) return
  box.classList.add('sound-only')
  box.append(
    nodes(html`
      <small>${SAY.soundOnly}</small>
      <button class="vnote-save">${SAY.save}</button>
    `),
  )
  const video = videoOf(box)
  const button = $<HTMLButtonElement>('.vnote-save', box)!
  video.onplay = video.onpause = () => face(box, video.paused ? I.play : I.pause)
  button.onclick = event => {
    event.stopPropagation()
    const message = noteOf(box)
    if (message) void busyButton(button, '', () => saveSharedItem({ file_name: 'videonote.webm', ...message }))
  }
}

function face(box: HTMLElement, sign: Markup): void {
  $('.media-play > span', box)!.replaceChildren(nodes(sign))
}

function wireVideo(box: HTMLElement, video: HTMLVideoElement): void {
  const id = Number(box.dataset.id)
  let played = false
  video.onplaying = () => {
    played = true
  }
  video.onerror = () => {
    // Chromium plays what Firefox has recorded, and can't jump back to its start: it is loaded anew.
    if (played && !video.currentTime) {
      played = false
      video.load()
      return void play(video)
    }
    box.classList.remove('playing')
    void load(box, true)
  }
  video.ontimeupdate = () => {
    const length = lengthOf(video)
    if (!sounds(video) || !length) return
    setXfer(box, (video.currentTime / length) * 100)
    $('.media-info', box)!.textContent = fmtDur(Math.max(0, length - video.currentTime))
  }
  video.onended = () => {
    box.classList.remove('playing')
    setXfer(box, 0)
    $('.media-info', box)!.textContent = fmtDur(Number(box.dataset.dur))
    keepHeard(id)
    playNextNote(id)
    vnSilentWatch(box)
  }
}

/** False while there is nothing to play. */
function start(box: HTMLElement): boolean {
  const video = videoOf(box)
  if (!video.src) return false
  stopOtherNotes(undefined, video)
  if (S._npAudio?.ended) hideNowPlaying()
  if (previews(video)) video.currentTime = 0
  video.loop = video.muted = false
  void play(video)
  box.classList.remove('silent')
  box.classList.add('playing')
  setTimeout(() => app.scrollInto(box, 'nearest'), GROWN_MS)
  return true
}

async function play(video: HTMLVideoElement): Promise<void> {
  try {
    await video.play()
  } catch {
    /* paused before it began, or not allowed without a tap */
  }
}

function tapped(box: HTMLElement, video: HTMLVideoElement): void {
  if (isShut(noteOf(box))) return toast(UNREADABLE)
  // It is on its way.
  if (box.classList.contains('loading')) return
  if (!video.src)
    return void load(box).then(() => {
      if (!video.src) toast(NOT_PLAYED)
    })
  if (!sounds(video)) return void start(box)
  video.pause()
  box.classList.remove('playing')
}

let _vnIO: IntersectionObserver | undefined

/** Lets a note play silently whenever most of it is in sight. */
function vnSilentWatch(box: HTMLElement): void {
  if (!('IntersectionObserver' in globalThis) || reducedMotion() || box.matches('.sound-only')) return
  if (!_vnIO) {
    _vnIO = new IntersectionObserver(
      entries => {
        for (const { target, intersectionRatio } of entries)
          preview(target as HTMLElement, intersectionRatio >= IN_SIGHT)
      },
      { threshold: [0, IN_SIGHT] },
    )
    document.addEventListener('visibilitychange', () => {
      for (const other of $$('.vnote')) {
        if (document.hidden) preview(other, false)
        else if (videoOf(other).src) vnSilentWatch(other)
      }
    })
  }
  // Observed anew, the observer reports at once whether the note is in sight.
  _vnIO.unobserve(box)
  _vnIO.observe(box)
}

function preview(box: HTMLElement, inSight: boolean): void {
  const video = videoOf(box)
  if (sounds(video)) return
  const plays = inSight && !!video.src && !document.hidden
  box.classList.toggle('silent', plays)
  if (plays) {
    video.muted = video.loop = true
    void play(video)
  } else if (previews(video)) video.pause()
}
