import { $ } from '../../core/dom'

/** True when a profile was on screen. */
export function closeProfileOverlay(): boolean {
  const layer = $('.pf-layer')
  layer?.remove()
  return !!layer
}
