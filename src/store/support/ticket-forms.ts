// A new question to support, and criticism and ideas. What was typed stays until it has been sent.
import { ticketAttachHtml, wireTicketAttach } from './photos'
import { ticketThreadSheet } from './ticket-thread'
import { sendTicket, type Outgoing } from './tickets'
import './support.css'
import { $ } from '../../core/dom'
import { wordsOf } from '../../core/failures'
import { faNum } from '../../core/format'
import { html, type Markup } from '../../core/markup'
import { ApiError, api } from '../../core/net/api'
import { snapGet, snapPut } from '../../core/net/copies'
import { saidNo } from '../../core/net/purchases'
import { busyButton } from '../../core/ui/busy'
import { closeSheet, sheet } from '../../core/ui/sheet'
import { toast } from '../../core/ui/toast'
import { staying } from '../../core/staying'

interface Owned { id: number; status: string; note?: string; email?: string; service_type: string; gb?: number }
type Draft = Pick<Outgoing, 'subject' | 'body'>

/** Typed words live on the device, with the account's other copies, until they are sent. */
function keepDraft(form: HTMLFormElement, key: string, draft: Partial<Draft> | undefined): void {
  const fields = ['subject', 'body'] as const
  for (const name of fields) {
    const field = form.elements.namedItem(name) as HTMLInputElement | null
    if (field && !field.value) field.value = draft?.[name] ?? ''
  }
  form.oninput = () => void snapPut(key, Object.fromEntries(fields.map(name => [name, (form.elements.namedItem(name) as HTMLInputElement | null)?.value ?? ''])))
}
const forget = (key: string): unknown => snapPut(key, {})

const AGAIN_MS = 5000

/** One form, one ticket. While there is no sure answer it goes on trying by itself, and finds what has arrived; `again` says that an earlier form may have sent it. */
function wireForm(panel: HTMLElement, label: string, again: boolean, read: (images: string[]) => Outgoing | string, sent: (id: number) => unknown): void {
  const form = $<HTMLFormElement>('form', panel)!, error = $('.form-error', form)!, photos = wireTicketAttach(form)
  const button = $<HTMLButtonElement>('button.main', form)!
  let uncertain = again
  form.onsubmit = event => {
    event.preventDefault()
    error.textContent = ''
    if (photos.busy()) {
      error.textContent = 'عکس هنوز در حال آپلود است'
      return
    }
    const words = read(photos.paths)
    if (typeof words === 'string') {
      error.textContent = words
      return
    }
    void busyButton(button, label, async () => {
      for (;;) {
        try {
          const id = await sendTicket(words, uncertain)
          photos.clear()
          if (panel.isConnected) closeSheet()
          return sent(id)
        } catch (failure) {
          uncertain ||= !saidNo(failure)
          if (!(failure instanceof ApiError) || failure.status || !panel.isConnected) {
            error.textContent = wordsOf(failure, 'خطا')
            return
          }
          error.textContent = 'منتظرِ اینترنت — خودش فرستاده می‌شود'
          await new Promise(resolve => { setTimeout(resolve, AGAIN_MS) })
          if (!panel.isConnected) return
        }
      }
    })
  }
}

const valueOf = (form: HTMLElement, name: string): string => $<HTMLInputElement>(`[name="${name}"]`, form)?.value ?? ''

function serviceChoice(services: readonly Owned[]): Markup {
  return html`<label class="field"><span class="field-label">مربوط به کدام سرویس؟</span><span class="field-box"><select name="service"><option value="">— عمومی (هیچ‌کدام) —</option>${services.map(({ id, note, email, service_type, gb }) =>
    html`<option value="${id}">\u2068${note || email}\u2069 · ${service_type === 'national' ? 'نت ملی' : '\u2066VIP\u2069'}${gb ? ` · ${faNum(gb)} گیگ` : ''}</option>`)}</select></span></label>`
}

export async function newTicketSheet(redraw?: () => unknown): Promise<void> {
  const stays = staying('ticket'), key = '/tickets#draft'
  const [services, draft] = await Promise.all([
    api<{ services: Owned[] }>('/services', { timeout: 5000 }).then(answer => answer.services.filter(({ status }) => status !== 'deleted'), () => []), snapGet<Draft>(key),
  ])
  if (!stays()) return
  sheet(html`<h2>تیکت جدید</h2><form class="sheet-form" novalidate>
    <label class="field"><span class="field-label">موضوع</span><span class="field-box"><input name="subject" maxlength="120" dir="auto" autocomplete="off" placeholder="مثلاً: مشکل اتصال"></span></label>
    ${services.length > 0 && serviceChoice(services)}
    <label class="field"><span class="field-label">متن پیام</span><span class="field-box"><textarea name="body" rows="4" dir="auto" placeholder="مشکل یا سؤال خود را بنویسید…"></textarea></span></label>
    ${ticketAttachHtml()}<p class="form-error" role="alert"></p><button class="button main wide">ارسال تیکت</button></form>`, panel => {
    keepDraft($<HTMLFormElement>('form', panel)!, key, draft?.v)
    wireForm(panel, 'ارسال تیکت', !!draft?.v.subject, images => ({ subject: valueOf(panel, 'subject'), body: valueOf(panel, 'body'), service_id: valueOf(panel, 'service'), images: [...images] }), id => {
      forget(key)
      toast('تیکت ثبت شد ✅')
      redraw?.()
      void ticketThreadSheet(id, redraw)
    })
  })
}

export async function feedbackSheet(): Promise<void> {
  const stays = staying('feedback'), key = '/tickets#feedback', draft = await snapGet<Draft>(key)
  if (!stays()) return
  sheet(html`<h2>انتقاد و پیشنهاد</h2><p class="sheet-lead">نظرت برامون مهمه — هر انتقاد یا پیشنهادی داری بنویس تا اپ رو بهتر کنیم.</p><form class="sheet-form" novalidate>
    <label class="field"><span class="field-label">پیام شما</span><span class="field-box"><textarea name="body" rows="4" dir="auto" placeholder="پیشنهاد یا انتقادت رو بنویس…"></textarea></span></label>
    ${ticketAttachHtml()}<p class="form-error" role="alert"></p><button class="button main wide">ارسال</button></form>`, panel => {
    keepDraft($<HTMLFormElement>('form', panel)!, key, draft?.v)
    wireForm(panel, '', !!draft?.v.body, images => {
      const body = valueOf(panel, 'body').trim()
      return body.length < 5 && !images.length ? 'لطفاً کمی بیشتر توضیح بده' : { subject: '💡 انتقاد و پیشنهاد', body, images: [...images] }
    }, () => {
      forget(key)
      toast('ممنون! پیامت ثبت شد ✅')
    })
  })
}
