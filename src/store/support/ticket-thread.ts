// One question to support as a conversation. It follows by itself what support answers.
import { ticketAttachHtml, wireTicketAttach } from './photos'
import { isUncertain, markSeen, sendReply, type Thread, type TicketWords } from './tickets'
import './support.css'
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { tellFailure } from '../../core/failures'
import { faNum, listTime } from '../../core/format'
import { fill, html, type Markup } from '../../core/markup'
import { api } from '../../core/net/api'
import { cachedGet, snapPut } from '../../core/net/copies'
import { srv } from '../../core/net/origins'
import { isOffline } from '../../core/net/status'
import { S } from '../../core/state'
import { busyButton } from '../../core/ui/busy'
import { I, icon, SET_IC } from '../../core/ui/icons'
import { whenGone } from '../../core/ui/layer'
import { uiConfirm } from '../../core/ui/questions'
import { closeSheet, sheet } from '../../core/ui/sheet'
import { toast } from '../../core/ui/toast'
import { staying } from '../../core/staying'

const LOOK_AGAIN_MS = 10_000, NEAR_PX = 40

const imagesOf = ({ images, image }: TicketWords): string[] => images ?? (image ? [image] : [])

/** Whose question it is, and with it on which side support stands. */
const bubbleFor = (owner?: number) => (words: TicketWords): Markup => html`<div class="msg ${!words.from_admin === (owner === S.me?.id) ? 'me' : 'other'} grp-single"><div class="bubble st-flow"><b class="sender"><bdi translate="${words.from_admin ? 'yes' : 'no'}">${words.from_admin ? 'پشتیبانی' : words.name}</bdi></b>${
  imagesOf(words).length > 0 && html`<span class="talk-photos">${imagesOf(words).map(path => html`<button data-photo="${path}" aria-label="دیدن عکس"><img src="${srv(path)}" alt="" loading="lazy"></button>`)}</span>`}${
  words.body && html`<div class="text" dir="auto">${words.body}</div>`}<span class="stamp">${listTime(words.created_at)}</span></div></div>`

/** `closed` runs after it was closed here. Staff say whose it is. */
export async function ticketThreadSheet(id: number, closed?: () => unknown, owner = S.me?.id): Promise<void> {
  const stays = staying('ticket'), path = `/tickets/${id}`, bubble = bubbleFor(owner)
  let thread: Thread
  try { thread = (await cachedGet<Thread>(path)).d } catch {
    return stays() ? toast(isOffline() ? 'این تیکت آفلاین در دسترس نیست' : 'یافت نشد') : undefined
  }
  if (!stays()) return
  const { subject, status, service } = thread.ticket, over = status === 'closed'
  sheet(html`<div class="ticket-head"><h2 class="one-line"><bdi>${subject}</bdi></h2><span class="tag ${!over && 'good'}">${over ? 'بسته' : 'باز'}</span>${
    !over && html`<button class="button small" data-close-ticket>بستنِ تیکت</button>`}</div>
    ${service && html`<p class="ticket-about">${icon('shield')}<span>سرویس مرتبط: <b><bdi>${service.label}</bdi></b> · <bdi>${service.type === 'national' ? 'نت ملی' : 'VIP'}</bdi>${service.gb ? ` · ${faNum(service.gb)} گیگ` : ''}</span></p>`}
    <div class="talk" role="log">${thread.messages.map(bubble)}</div>
    ${over ? html`<p class="stay locked-note">${SET_IC.lock}این تیکت بسته شده است</p>`
      : html`<form class="stay talk-write"><label class="field-box"><textarea name="body" rows="2" dir="auto" placeholder="پاسخ…" aria-label="پاسخ"></textarea></label>${ticketAttachHtml()}<button class="button main">${I.send}ارسال</button></form>`}`, panel => {
    panel.classList.add('thread')
    const talk = $('.talk', panel)!, toEnd = (): void => { talk.scrollTop = talk.scrollHeight }
    toEnd()
    // The keyboard takes half of the place; who reads the newest words keeps them in view.
    let atEnd = true
    talk.onscroll = () => { atEnd = talk.scrollHeight - talk.scrollTop - talk.clientHeight < NEAR_PX }
    const fits = new ResizeObserver(() => { if (atEnd) toEnd() })
    fits.observe(talk)
    whenGone(panel.parentElement!, () => fits.disconnect())
    talk.onclick = ({ target }) => {
      const photo = (target as Element).closest<HTMLElement>('[data-photo]')?.dataset.photo
      if (photo) void app.openMediaList([{ id: 0, type: 'image', file_path: photo }])
    }
    const show = (fresh: Thread): void => {
      if (!panel.isConnected || fresh.messages.length === thread.messages.length) return
      thread = fresh
      fill(talk, html`${fresh.messages.map(bubble)}`)
      markSeen({ id, last_at: fresh.messages.at(-1)!.created_at })
      toEnd()
    }
    const look = async (): Promise<void> => {
      const fresh = await api<Thread>(path)
      void snapPut(path, fresh)
      show(fresh)
      // Support has closed it meanwhile.
      if (fresh.ticket.status === 'closed' && !over && panel.isConnected) void ticketThreadSheet(id, closed, owner)
    }
    if (over) return
    const watch = setInterval(() => { if (!document.hidden) look().catch(() => { /* the next look may get through */ }) }, LOOK_AGAIN_MS)
    whenGone(panel.parentElement!, () => clearInterval(watch))
    wireReply(panel, id, look)
    const end = $<HTMLButtonElement>('[data-close-ticket]', panel)!
    end.onclick = async () => {
      if (!await uiConfirm('تیکت بسته شود؟')) return
      await busyButton(end, '', async () => {
        try { await api(`${path}/close`, { method: 'POST', body: {} }) } catch (failure) { return tellFailure(failure, 'خطا') }
        if (panel.isConnected) closeSheet()
        toast('بسته شد')
        closed?.()
      })
    }
  })
}

/** Half-written replies, by their ticket: its sheet may be left and opened again. */
const replies = new Map<number, string>()

function wireReply(panel: HTMLElement, id: number, look: () => Promise<void>): void {
  const form = $<HTMLFormElement>('.talk-write', panel)!, field = $<HTMLTextAreaElement>('textarea', form)!, photos = wireTicketAttach(form)
  const button = $<HTMLButtonElement>('.button.main', form)!
  let uncertain = false
  field.value = replies.get(id) ?? ''
  field.oninput = () => { replies.set(id, field.value) }
  form.onsubmit = event => {
    event.preventDefault()
    const body = field.value.trim()
    if (photos.busy()) return toast('عکس هنوز در حال آپلود است')
    if (!body && !photos.paths.length) return
    void busyButton(button, 'ارسال', async () => {
      try {
        await sendReply(id, body, [...photos.paths], uncertain)
        uncertain = false
        field.value = ''
        replies.delete(id)
        photos.clear()
        await look().catch(() => { /* it has been sent; the next look shows it */ })
      } catch (failure) {
        uncertain ||= isUncertain(failure)
        tellFailure(failure, 'خطا')
      }
    })
  }
}
