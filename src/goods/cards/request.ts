// Asking support for a service in a chat. The request waits in the composer: nothing is sent in the customer's name.
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { tellFailure, wordsOf } from '../../core/failures'
import { faNum } from '../../core/format'
import { outside } from '../../core/i18n/lang'
import { html, type Markup } from '../../core/markup'
import { api } from '../../core/net/api'
import { needNet } from '../../core/net/status'
import { S } from '../../core/state'
import { busyButton } from '../../core/ui/busy'
import { SET_IC } from '../../core/ui/icons'
import { longSheet } from '../../core/ui/long-sheet'
import { closeSheet } from '../../core/ui/sheet'
import { staying } from '../../core/staying'
import type { ServiceCard } from '../types'
import { cardHead, wireCardHead } from './card-parts'

const EARLIER = ['سلام، درخواستِ «', 'سلام، خدمتی']
/** Nobody has written behind it yet. */
const BARE = /^[^:”]*(را دارم|[:”])\s*$/

/** Takes the place of an earlier request; what its writer added stays. */
export function withRequest(draft: string, request: string): string {
  if (!draft.trim()) return request
  if (draft.includes(request) || !EARLIER.some(line => draft.startsWith(line) || draft.startsWith(outside.words(line))))
    return draft
  const [first = '', ...rest] = draft.split('\n')
  return [request, ...(BARE.test(first) ? rest : [draft])].join('\n')
}

/** Without a card: for something that isn't on the shelf. */
export function requestService(card: ServiceCard | undefined, button: HTMLButtonElement): void {
  if (S.guest) return app.requireAuth('buy', () => requestService(card, button))
  if (needNet('ثبت درخواست')) return
  const stays = staying('service request')
  void busyButton(button, '', async () => {
    try {
      const { chat_id, text } = await api<{ chat_id: number; text: string }>('/shop/service-request', {
        method: 'POST',
        body: { id: card?.id ?? 'other' },
      })
      const draft = app.draftKeyOf(chat_id)
      app.keepDraft(draft, withRequest(app.draftOf(draft), outside.words(text)))
      if (!stays()) return
      closeSheet()
      await app.openChat(chat_id)
    } catch (failure) {
      const line = $('.request-error')
      if (line) line.textContent = wordsOf(failure)
      else tellFailure(failure)
    }
  })
}

export function requestMarkup(card: ServiceCard): Markup {
  const steps = ['«ثبت درخواست» را بزن', 'شرایط و قیمت را در پیام می‌گیری', 'پرداخت و تحویل، همان‌جا']
  return html`
    ${cardHead(card)}
    <ol class="gate-steps">
      ${steps.map(
        (step, at) => html`
          <li>
            <span class="gate-step-number">${faNum(at + 1)}</span>
            <span>${step}</span>
          </li>
        `,
      )}
    </ol>
    <p class="form-error request-error" role="alert"></p>
    <button class="button main wide sheet-go" data-request>${SET_IC.chatb}ثبت درخواست</button>
    <p class="fine mid">درخواستت به پشتیبانی می‌رود و معمولاً در چند دقیقه جواب می‌گیری.</p>
  `
}

export function requestSheet(card: ServiceCard): void {
  longSheet(requestMarkup(card), panel => {
    wireCardHead(panel)
    const button = $<HTMLButtonElement>('[data-request]', panel)!
    button.onclick = () => requestService(card, button)
  })
}
