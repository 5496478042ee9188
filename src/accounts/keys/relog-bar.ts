// The two bars that ask for the password while this device can't read: over the sections, and inside the open chat.
import { app } from '../../core/app'
import { $, $$ } from '../../core/dom'
import { element, html } from '../../core/markup'
import { S, signedIn } from '../../core/state'
import { SET_IC } from '../../core/ui/icons'
import { E2EE_REQUIRED } from '../sealing/seal'

function bar(kind: 'relog-bar' | 'relog-strip'): HTMLElement {
  const made = element(html`<div class="bar warn ${kind}" role="status">${SET_IC.warn}<span class="bar-text">برای خواندنِ پیام‌هایت روی این دستگاه، رمزت را وارد کن</span><button class="button small">باز کردن</button></div>`)
  $('button', made)!.onclick = () => app.unlockSheet()
  return made
}

/** Takes the place of any announcement. */
export function showRelogBar(): void {
  const host = $('#annBar')
  if (host && !$('.relog-bar', host)) host.replaceChildren(bar('relog-bar'))
}

/** On a phone the chat covers the bar, so a chat that can't be read has its own. */
export function syncRelogStrip(): void {
  const strip = $('.relog-strip')
  // Not known yet, while the key is still being restored, is not "locked".
  if (!S.activeChat || S.e2eeReady !== false || !signedIn() || !E2EE_REQUIRED(S.activeChat)) return strip?.remove()
  const host = $('#chatView')
  if (strip || !host) return
  const head = $('.chat-head', host)
  if (head) head.after(bar('relog-strip'))
  else host.prepend(bar('relog-strip'))
}

export function hideRelogBar(): void {
  for (const shown of $$('.relog-bar, .relog-strip')) shown.remove()
}
