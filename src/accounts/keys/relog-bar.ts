// The bars that ask for the password: over the sections, and inside an open chat that can't be read. In a secret chat it asks to compare the key instead.
import { app } from '../../core/app'
import { $, $$ } from '../../core/dom'
import { element, html } from '../../core/markup'
import { S, signedIn } from '../../core/state'
import { SET_IC } from '../../core/ui/icons'
import { E2EE_REQUIRED } from '../sealing/kinds'
import type { Chat } from '../../chats/types'

const LOCKED = {
  words: 'برای خواندنِ پیام‌هایت روی این دستگاه، رمزت را وارد کن',
  button: 'باز کردن',
  press: () => app.unlockSheet(),
}
const NO_COPY = {
  words: 'برای اینکه پیام‌هایت با این دستگاه از دست نروند، یک بار رمزت را وارد کن',
  button: 'وارد کردن',
  press: () => app.copySheet(),
}
const UNCOMPARED = {
  words: 'کلیدِ این چتِ مخفی هنوز مقایسه نشده. تصویرها و رقم‌هایش را با هم مقایسه کنید',
  button: 'مقایسه',
  press: () => app.secretVerifySheet(S.activeChat!.id),
}

function bar(kind: 'relog-bar' | 'relog-strip', { words, button, press } = LOCKED): HTMLElement {
  const made = element(html`
    <div class="bar warn ${kind}" role="status">
      ${SET_IC.warn}
      <span class="bar-text">${words}</span>
      <button class="button small">${button}</button>
    </div>
  `)
  $('button', made)!.onclick = press
  return made
}

/** Takes the place of any announcement. */
export function showRelogBar(): void {
  const host = $('#annBar')
  if (host && !$('.relog-bar', host)) host.replaceChildren(bar('relog-bar'))
}

/** The key is on this device alone: with the device, every message would be lost. */
export function showCopyBar(): void {
  $('#annBar')?.replaceChildren(bar('relog-bar', NO_COPY))
}

function missingIn(chat: Chat): typeof LOCKED | false | undefined {
  // A secret chat has a key of its own, which no password opens.
  if (app.isSecretChat(chat)) return S.secret?.get(chat.id)?.uncompared && UNCOMPARED
  // Not known yet, while the key is still being restored, is not "locked".
  return S.e2eeReady === false && signedIn() && E2EE_REQUIRED(chat) && LOCKED
}

/** On a phone the chat covers the bar, so an open chat has its own. */
export function syncRelogStrip(): void {
  const strip = $('.relog-strip')
  const missing = S.activeChat && missingIn(S.activeChat)
  if (!missing) return strip?.remove()
  const host = $('#chatView')
  if (strip || !host) return
  const head = $('.chat-head', host)
  if (head) head.after(bar('relog-strip', missing))
  else host.prepend(bar('relog-strip', missing))
}

export function hideRelogBar(): void {
  for (const shown of $$('.relog-bar, .relog-strip')) shown.remove()
}
