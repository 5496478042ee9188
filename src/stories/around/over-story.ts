import type { Viewer } from '../types'
import { holdFocus } from '../../core/ui/layer'

const LEAVING_MS = 200

/** What lies over a story, inside its viewer. The story stands still while it is there. */
export interface OverStory extends HTMLElement {
  _shut?: () => void
}

/** `under` lies beneath the layer and goes with it. */
export function layOver(viewer: Viewer, layer: OverStory, ...under: HTMLElement[]): void {
  const parts = [...under, layer]
  layer._shut = () => {
    if (layer.matches('.leaving')) return
    for (const part of parts) part.classList.add('leaving')
    setTimeout(() => {
      const focused = layer.contains(document.activeElement)
      for (const part of parts) part.remove()
      if (focused) viewer.root.focus({ preventScroll: true })
      viewer.applyPause()
    }, LEAVING_MS)
  }
  viewer.root.append(...parts)
  holdFocus(layer, layer)
  viewer.applyPause()
}
