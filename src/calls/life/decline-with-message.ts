import './sheets.css'
import { dmWith } from './private-chat'
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { tellFailure } from '../../core/failures'
import { outside } from '../../core/i18n/lang'
import { html } from '../../core/markup'
import { S } from '../../core/state'
import { I } from '../../core/ui/icons'
import { sheet } from '../../core/ui/sheet'
import { toast } from '../../core/ui/toast'
import { Call, join, steps } from '../call'

const CALL_QUICK = ['الان نمی‌تونم صحبت کنم.', 'بعداً بهت زنگ می‌زنم.', 'پیام بده، جواب می‌دم.', 'توی جلسه‌ام.']

/** The call goes on ringing while the sheet is open. */
function declineWithMessage(): void {
  const { peer, gen } = Call
  if (!peer) return
  sheet(
    html`
      <h2>رد تماس با پیام</h2>
      <div class="sheet-rows">
        ${CALL_QUICK.map(outside.words).map(
          words => html`
            <button class="row" data-words="${words}">${words}</button>
          `,
        )}
      </div>
      <form class="reply-own">
        <div class="field-box">
          <input dir="auto" placeholder="پیامِ دیگر…" aria-label="پیامِ دیگر" enterkeyhint="send" />
        </div>
        <button class="button main">${I.send}ارسال</button>
      </form>
    `,
    panel => {
      const overlay = panel.parentElement!
      overlay.classList.add('call-reply')
      overlay.dataset.theme = 'dark'
      const send = (text: string): void => {
        if (!text.trim()) return
        overlay.remove()
        const refused = Call.gen === gen && Call.status === 'incoming'
        if (refused) steps.declineCall()
        void write(peer, text.trim(), refused)
      }
      for (const row of panel.querySelectorAll<HTMLElement>('[data-words]'))
        row.onclick = () => send(row.dataset.words!)
      $<HTMLFormElement>('form', panel)!.onsubmit = event => {
        event.preventDefault()
        send($<HTMLInputElement>('input', panel)!.value)
      }
    },
    true,
  )
}

/** The words answer the call, whose line the caller's app writes once it hears of the refusal. */
const LINE_MS = 3000

async function write(userId: number, text: string, refused: boolean): Promise<void> {
  try {
    // The chat that is here takes the words without a network too.
    const chat = dmWith(userId) ?? (await app.privateChat(Number(userId)))
    if (refused) app._met.set(chat.id, { for: 'text', until: performance.now() + LINE_MS })
    if (await app.e2eeSendTyped(chat, 'text', text))
      toast(S.socket?.connected ? 'پیام فرستاده شد' : 'منتظرِ اینترنت — خودش فرستاده می‌شود')
  } catch (reason) {
    tellFailure(reason, 'پیام فرستاده نشد')
  }
}

join({ declineWithMessage })
