// Our own picture in a video call between two: a small one to drag about, and a tap makes it the large one.
import { makeDraggable, undrag } from './dragging'
import { $ } from '../../core/dom'
import { Call, isGroupCall, join } from '../call'

const pictures = (): (HTMLElement | null)[] => [$('#localMedia'), $('#remoteMedia')]

export function wireSelfView(): void {
  const [own, theirs] = pictures()
  if (!own || isGroupCall()) return
  const [small, large] = Call.swapped ? [theirs, own] : [own, theirs]
  undrag(large ?? null)
  if (small instanceof HTMLVideoElement) makeDraggable(small, swapSelfView)
}

function swapSelfView(): void {
  const screen = $('#callUI')
  if (!screen || !Call.video || isGroupCall()) return
  Call.swapped = !Call.swapped
  screen.classList.toggle('swapped', Call.swapped)
  // A dragged place would hold the enlarged picture there.
  pictures().forEach(picture => undrag(picture))
  wireSelfView()
}

join({ swapSelfView })
