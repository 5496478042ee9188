import { $ } from '../../core/dom'

export function closeProfileOverlay(): void {
  $('.profile-screen')?.remove()
}
