// Everything that holds a story: the bar and the video stand still while any reason is there, and go on from where they stood.
import type { Playing } from './playing'
import { $ } from '../../core/dom'
import { outOfSight } from '../../core/frame/layers'
import { I } from '../../core/ui/icons'
import { nodes } from '../../core/markup'

export function replyFocused({ root }: Playing): boolean {
  return root.contains(document.activeElement) && !!document.activeElement?.matches('#svReply')
}

/** Words written since the story came: it doesn't go on and take them along. Earlier ones hold nothing, or a film would never begin. */
function replyWaits({ page, wrote }: Playing): boolean {
  return wrote && !!$<HTMLInputElement>('#svReply', page)?.value.trim()
}

/** Who goes through its buttons by keyboard, or listens to them, means this story with what they press. */
function buttonReached({ page, led }: Playing): boolean {
  const at = document.activeElement
  return led && page.contains(at) && !!at?.matches('button, [role="button"]')
}

/** Whether anything but its own loading holds the story. */
export function isHeld(viewer: Playing): boolean {
  const { held, busy, dragging, turn, root } = viewer
  return (
    held ||
    isStopped(viewer) ||
    busy > 0 ||
    dragging ||
    !!turn ||
    outOfSight('viewer') ||
    replyFocused(viewer) ||
    !!$('.sv-seen, .sv-ask', root)
  )
}

/** Until the pause button is pressed. */
export function isStopped(viewer: Playing): boolean {
  return viewer.userPaused || replyWaits(viewer) || buttonReached(viewer)
}

/** To be called at every change of a reason. A viewer that is gone never wakes its video. */
export function applyPause(viewer: Playing): void {
  if (viewer.closed || !viewer.root.isConnected) return
  const held = isHeld(viewer)
  const { root, page, bar, loading } = viewer
  root.classList.toggle('sv-held', viewer.held)
  const button = $('[data-do="pause"]', page)
  const shows = isStopped(viewer) ? 'play' : 'pause'
  // Drawn anew between the finger's coming and going, it would never be tapped.
  if (button && (button.dataset.shows ?? 'pause') !== shows) {
    button.dataset.shows = shows
    button.replaceChildren(nodes(I[shows]))
  }
  // A video must play to load, so its loading doesn't stop it.
  const video = $<HTMLVideoElement>('#svVid', page)
  // The picture that a video has reached, or that a turn has shown, stays in sight.
  const shown = !!video && video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA
  page.classList.toggle('loading', loading && !shown)
  page.classList.toggle('buffering', loading && shown && !held)
  if (video && held) video.pause()
  else if (video?.paused && !video.ended)
    video.play().catch(() => {
      /* the story's own start deals with a refusal */
    })
  if (!bar || bar.playState === 'finished') return
  if (held || loading) bar.pause()
  else bar.play()
}
