// The last look at a call: for a moment the screen says how it ended.
import { $, $$ } from '../../core/dom'
import { outside } from '../../core/i18n/lang'
import { hear } from '../../core/ui/hear'

const STAYS_MS = 1300
const FADES_MS = 320

export function showCallEnded(screen: HTMLElement, text: string): void {
  screen.classList.add('ended')
  screen.classList.remove('rv', 'enter', 'swapped')
  for (const media of $$<HTMLMediaElement>('audio, video', screen)) {
    media.pause()
    media.srcObject = null
  }
  for (const open of $$('.call-routes, .call-alert, #callSignal, #callTimer, #localMedia', screen)) open.remove()
  for (const tile of $$('.has-video', screen)) tile.classList.remove('has-video')
  $('.call-photo', screen)?.classList.remove('calling')
  const put = (place: string, words: string): void => {
    $(place, screen)?.replaceChildren(words)
  }
  put('#callStatusText', text)
  hear(outside.words(text))
  put('#callPeerSt', '')
  put('#callNote', '')
  const note = $('#callNote', screen)
  if (note) Object.assign(note, { className: '', onclick: null })
  for (const button of $$<HTMLButtonElement>('button', screen)) button.disabled = true
  screen.setAttribute('aria-label', text)
  // A new call's screen or Back takes it away sooner.
  setTimeout(() => {
    screen.classList.add('closing')
    setTimeout(() => screen.remove(), FADES_MS)
  }, STAYS_MS)
}
