import type { Playing } from './playing'
import { soundButton } from './page'
import { deviceMemory } from '../../core/device'
import { $ } from '../../core/dom'
import { element, html, nodes, type Markup } from '../../core/markup'
import { SV_IC } from '../icons'

const KEPT = 'story_sound'
const POP_MS = 900
const HINT_MS = 3200
const FADE_MS = 300

export function soundWanted(): boolean {
  return deviceMemory.get(KEPT) !== 'off'
}

export function setSound(viewer: Playing, on: boolean): void {
  deviceMemory.set(KEPT, on ? 'on' : 'off')
  showSound(viewer, on)
  $('.sv-hint', viewer.root)?.remove()
  storyPop(viewer.page, soundButton(on).icon)
}

/** The browser may have refused sound: that is no choice to be kept. */
export function showSound(viewer: Playing, on: boolean): void {
  viewer.soundOn = on
  const { label, icon } = soundButton(on)
  const button = $('[data-do="sound"]', viewer.page)
  const video = $<HTMLVideoElement>('#svVid', viewer.page)
  if (video) video.muted = !on
  button?.setAttribute('aria-label', label)
  button?.replaceChildren(nodes(icon))
}

/** What was just switched, large and for a moment. */
function storyPop(page: HTMLElement, icon: Markup): void {
  $('.sv-pop', page)?.remove()
  const pop = element(html`
    <div class="sv-pop" aria-hidden="true">${icon}</div>
  `)
  $('.story-frame', page)?.append(pop)
  setTimeout(() => pop.remove(), POP_MS)
}

export function storyMuteHint(viewer: Playing): void {
  $('.sv-hint', viewer.root)?.remove()
  const hint = element(html`
    <button class="sv-hint button">${SV_IC.mute}صدا خاموش است — برای روشن کردن بزن</button>
  `)
  hint.onclick = () => setSound(viewer, true)
  viewer.root.append(hint)
  setTimeout(() => {
    hint.classList.add('leaving')
    setTimeout(() => hint.remove(), FADE_MS)
  }, HINT_MS)
}
