// From a drawn page to a story that runs: its picture decoded, its video playing, or the word that it can't be shown.
import type { Playing } from './playing'
import { preloadAhead, storyImgReady } from './ahead'
import { runBar } from './bar'
import { applyPause, isHeld } from './pausing'
import { showSound, storyMuteHint } from './sound'
import { $ } from '../../core/dom'

const STORY_MS = 6000
const BROKEN_MS = 3500
const UNKNOWN_LENGTH_MS = 15_000
/** So long a picture or a video may take: a photo over the slowest links that still carry something. */
const PATIENCE_MS = 45_000
/** And so long one that has broken off. */
const BROKEN_OFF_MS = 20_000
const LOOK_MS = 500
const AGAIN_MS = 2000

/** A callback of an earlier story does nothing. */
type Ready = (good: boolean) => void

/** `seen` hears when it is really there; what comes next may load from then on, and doesn't take the link from it. */
export function startMedia(viewer: Playing, seen: () => void): void {
  const { page, token } = viewer
  const story = viewer.story()
  const ready: Ready = good => {
    if (viewer.closed || viewer.token !== token) return
    clearInterval(viewer.patience)
    viewer.loading = false
    page.classList.toggle('broken', !good)
    if (!good) runBar(viewer, BROKEN_MS, () => viewer.step(1))
    else if (story.type !== 'video') runBar(viewer, STORY_MS, () => viewer.step(1))
    applyPause(viewer)
    if (good) seen()
    if (story.type !== 'video') preloadAhead(viewer)
  }
  page.classList.remove('broken')
  viewer.loading = story.type !== 'text'
  const video = $<HTMLVideoElement>('#svVid', page)
  if (story.type === 'text') return ready(true)
  waitFor(viewer, PATIENCE_MS, ready)
  if (video) return startVideo(viewer, video, ready)
  void storyImgReady(story.file_path).then(ready)
}

/** Counts only the time in which nothing but loading holds the story: a paused video isn't a broken one. */
function waitFor(viewer: Playing, most: number, ready: Ready): void {
  let waited = 0
  clearInterval(viewer.patience)
  viewer.patience = setInterval(() => {
    if (!isHeld(viewer) && (waited += LOOK_MS) >= most) ready(false)
  }, LOOK_MS)
}

function startVideo(viewer: Playing, video: HTMLVideoElement, ready: Ready): void {
  const { token } = viewer
  const current = (): boolean => !viewer.closed && viewer.token === token
  let begun = false
  let brokeOff = false
  let reached = 0
  video.muted = !viewer.soundOn
  if (video.currentTime > 0) video.currentTime = 0
  // A video that loads while the story is paused still has to show its first picture.
  video.onloadeddata = () => {
    if (current()) applyPause(viewer)
  }
  video.onplaying = () => {
    if (!current()) return
    const length = Number.isFinite(video.duration) && video.duration > 0 ? video.duration * 1000 : UNKNOWN_LENGTH_MS
    if (!begun) {
      begun = true
      ready(true)
      // The story moves on when the video ends, not its bar.
      runBar(viewer, length)
    }
    clearInterval(viewer.patience)
    brokeOff = false
    if (viewer.bar) viewer.bar.currentTime = Math.min(length, video.currentTime * 1000)
    viewer.loading = false
    applyPause(viewer)
  }
  video.onwaiting = () => {
    if (!current() || !begun) return
    viewer.loading = true
    applyPause(viewer)
  }
  video.onended = () => {
    if (current()) viewer.step(1)
  }
  video.oncanplaythrough = () => {
    if (current()) preloadAhead(viewer)
  }
  video.ontimeupdate = () => {
    reached = video.currentTime || reached
  }
  video.onerror = () => {
    if (!current()) return
    if (!begun) return ready(false)
    // The link broke in the middle, or the story is gone: it goes on from there, or is passed over in the end.
    if (!brokeOff) waitFor(viewer, BROKEN_OFF_MS, ready)
    brokeOff = true
    viewer.loading = true
    applyPause(viewer)
    setTimeout(() => {
      if (!current() || !viewer.loading) return
      video.load()
      video.currentTime = reached
      applyPause(viewer)
    }, AGAIN_MS)
  }
  // Drawn ahead, or at an earlier try, it may have failed before anybody listened.
  if (video.error) video.load()
  if (!isHeld(viewer)) void play(viewer, video, current)
}

async function play(viewer: Playing, video: HTMLVideoElement, current: () => boolean): Promise<void> {
  try {
    await video.play()
  } catch (refusal) {
    const { name } = refusal as DOMException
    if (!current() || (name && name !== 'NotAllowedError')) return
    showSound(viewer, false)
    await video.play().catch(() => {
      /* the wait for it ends by itself */
    })
  }
  if (!current() || viewer.hinted || !video.muted) return
  viewer.hinted = true
  storyMuteHint(viewer)
}
