// The card on which one answers a story's question. Only its author can open the answer.
import type { Viewer } from '../types'
import { storySent } from './feedback'
import { layOver, type OverStory } from './over-story'
import { sealFor, type SealedAnswer } from './seal-answer'
import { SV_IC } from '../icons'
import { questionGround } from '../page/elements'
import { join } from '../steps'
import { keepReplyDraft, replyDraft } from '../viewer/reply-drafts'
import { $ } from '../../core/dom'
import { tellFailure } from '../../core/failures'
import { attributes, element, html } from '../../core/markup'
import { api } from '../../core/net/api'
import { haptic } from '../../core/shell'
import { busyButton } from '../../core/ui/busy'
import './question-card.css'

const FOCUS_MS = 80

function askSheet(viewer: Viewer, at: number): void {
  const { user } = viewer.group()
  const { id, elements } = viewer.story()
  const question = elements?.[at]
  if (question?.t !== 'question' || $('.sv-ask', viewer.root)) return
  const key = `${id} ${at}`
  const left = replyDraft(key)
  const layer = element<OverStory>(html`
    <div class="sv-ask" role="dialog" aria-modal="true" aria-label="${question.q}" tabindex="-1">
      <form class="ask-card" style="--qbg: ${questionGround(question.c)}">
        <p dir="auto">${question.q}</p>
        <textarea rows="3" maxlength="200" dir="auto" placeholder="جوابت را بنویس…" aria-label="جواب">${left}</textarea>
        <button class="button main" ${!left && attributes` disabled`}>ارسال</button>
      </form>
      <p class="ask-note">
        ${SV_IC.lock}
        <span>
          فقط
          <bdi>${user.display_name}</bdi>
          جوابت را می‌بیند
        </span>
      </p>
    </div>
  `)
  const form = $('form', layer)!
  const field = $<HTMLTextAreaElement>('textarea', layer)!
  const button = $<HTMLButtonElement>('button', layer)!
  const shut = (): void => layer._shut?.()
  field.oninput = () => {
    button.disabled = !field.value.trim()
    keepReplyDraft(key, field.value)
  }
  layer.onclick = ({ target }) => {
    if (target === layer) shut()
  }
  form.onsubmit = event => {
    event.preventDefault()
    const text = field.value.trim()
    if (text)
      void busyButton(button, 'در حال ارسال…', async () => {
        // Sent again after a lost answer it is the same to the letter, so that the server stores one.
        const seal = `seal ${key} ${text}`
        try {
          const sealed = replyDraft(seal) || JSON.stringify(await sealFor(user.id, text))
          keepReplyDraft(seal, sealed)
          await api(`/stories/${id}/answer`, {
            method: 'POST',
            body: { el: at, ...(JSON.parse(sealed) as SealedAnswer) },
          })
        } catch (failure) {
          return tellFailure(failure, 'ارسال نشد')
        }
        keepReplyDraft(seal)
        keepReplyDraft(key)
        shut()
        storySent(viewer.root, 'جوابت رفت')
        haptic()
      })
  }
  layOver(viewer, layer)
  setTimeout(() => field.focus(), FOCUS_MS)
}

join({ askSheet })
