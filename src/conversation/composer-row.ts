// The row to write in, drawn for the composer to wire; and what takes its place while the other side is blocked.
import type { Chat } from '../chats/types'
import { app } from '../core/app'
import { $ } from '../core/dom'
import { html, type Markup } from '../core/markup'
import { I } from '../core/ui/icons'

export function composerMarkup({ type }: Chat): Markup {
  return html`
    <div id="upBar"></div>
    <div id="replyPrev" hidden></div>
    <div id="mentionPop" role="listbox" aria-label="اعضای گروه" hidden></div>
    <div id="composer">
      <div class="composer-pill">
        <button class="icon-button" id="emojiBtn" aria-label="ایموجی و استیکر">${I.smile}</button>
        <textarea id="msgInput" rows="1" placeholder="پیام" aria-label="پیام"></textarea>
        <button class="icon-button" id="attachBtn" aria-label="پیوست">${I.clip}</button>
      </div>
      <button class="icon-button filled" id="sendBtn" aria-label="ضبط پیام صوتی">${I.mic}</button>
    </div>
    <div id="emojiPanel" hidden></div>
    ${
      type === 'private' &&
      html`
        <div id="composerBlocked" hidden><button class="button soft wide" id="clUnblock">رفع مسدودی</button></div>
      `
    }
  `
}

export function showComposerBlocked(on: boolean): void {
  const bar = $('#composerBlocked')
  const row = $('#composer')
  if (!bar || !row) return
  if (on) {
    // What was recorded waits there until they are unblocked.
    for (const recorder of [app.voiceRec, app.videoRec]) {
      if (recorder.elapsed()) recorder.leave(true)
      else recorder.cancel()
    }
    app._composer?.closePicker()
  }
  bar.hidden = !on
  row.hidden = on
}
