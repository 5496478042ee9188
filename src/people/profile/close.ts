import { $ } from '../../core/dom'

/** True when a profile was on screen. */
export function closeProfileOverlay(): boolean {
  const layer = $('.profile-screen')
  layer?.remove()
  return !!layer
}
