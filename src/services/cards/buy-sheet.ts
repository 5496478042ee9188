// A card's sheet: an option, how many, the form, and the price against the wallet.
import { app } from '../../core/app'
import { $, $$ } from '../../core/dom'
import { Explained } from '../../core/failures'
import { faMoney, faNum, fmtToman, fmtWallet } from '../../core/format'
import { fill, html, type Markup } from '../../core/markup'
import { ApiError } from '../../core/net/api'
import { S } from '../../core/state'
import { I, icon } from '../../core/ui/icons'
import { payButton, payFoot } from '../../core/ui/pay-button'
import { sheet } from '../../core/ui/sheet'
import { instantOf, total } from '../../core/pure/shop-rules'
import type { ServiceCard, ServiceOption } from '../types'
import { cardHead, findCard, rereadCards, wireCardHead } from './card-parts'
import { formMarkup, wireForm } from './card-form'
import { orderLanded } from './landed'
import { requestService } from './request'

const OURS = 'پیشنهادِ ما'
const FEW = 5

export const picks = (label: string, rows: Markup[]): Markup =>
  html`<h3 class="sheet-part" id="svcOptions">${label}</h3><div class="picks" role="radiogroup" aria-labelledby="svcOptions">${rows}</div>`

function optionRow(option: ServiceOption, chosen: boolean, choice: string | undefined): Markup {
  const { id, title, badge, sub, soldout, left, price } = option
  return html`<button class="pick" role="radio" data-option="${id}" aria-checked="${String(chosen)}"${soldout && html` disabled`}><span class="pick-words"><b>${title}${badge && html`<span class="tag orange">${badge}</span>`}</b>${
    sub && html`<small>${sub}</small>`}${!soldout && instantOf(option, choice) && html`<small class="instant">${icon('zap')}تحویلِ فوری</small>`}${
    !soldout && left !== undefined && left <= FEW && html`<small class="few">فقط ${faNum(left)} عدد مانده</small>`}</span><span class="pick-price">${soldout ? 'ناموجود' : html`${faMoney(price)} <small>تومان</small>`}</span></button>`
}

const firstOn = (options: ServiceOption[]): ServiceOption | undefined => {
  const onSale = options.filter(({ soldout }) => !soldout)
  return onSale.find(({ badge }) => badge === OURS) ?? onSale[0]
}
const mostOf = ({ qmax, left = qmax }: ServiceOption): number => Math.min(qmax, left)

const buyMarkup = (card: ServiceCard, typed?: Record<string, string>): Markup => html`${cardHead(card)}<div data-options></div>
  <div class="stepper count-row" data-count><span>تعداد</span><button class="icon-button" data-by="1" aria-label="بیشتر">${I.plus}</button><output></output><button class="icon-button" data-by="-1" aria-label="کمتر">${icon('minus')}</button></div>
  ${formMarkup(card, typed)}
  <div class="stay"><div class="stay-sum"><span>مبلغِ قابلِ پرداخت</span><b data-total></b></div><div class="stay-sum" data-wallet><span>موجودیِ کیف‌پول</span><span data-balance>${fmtWallet()}</span></div>${payFoot()}</div>
  <p class="fine">${card.options.some(({ usd }) => usd > 0) && 'قیمت با نرخِ امروزِ دلار حساب شده. '}بعد از پرداخت، سفارشت را همین‌جا در «سفارش‌های من» تحویل می‌گیری — اگر انجام نشود، پولت خودکار به کیف‌پول برمی‌گردد.</p>
  <div class="sheet-links"><button data-orders>سفارش‌های من</button>${card.mode === 'both' && html`<span aria-hidden="true">·</span><button data-ask>سؤال دارم</button>`}</div>`

const optionRows = (card: ServiceCard, chosen: ServiceOption | undefined, choice?: string): Markup =>
  picks('یک گزینه انتخاب کن', card.options.map(one => optionRow(one, one === chosen, choice)))

function drawCount(panel: HTMLElement, card: ServiceCard, option: ServiceOption | undefined, count: number): void {
  const stepper = $('[data-count]', panel)!
  stepper.hidden = !option || option.qmax <= 1
  $('output', stepper)!.textContent = faNum(count)
  $<HTMLButtonElement>('[data-by="1"]', stepper)!.disabled = !option || count >= mostOf(option)
  $<HTMLButtonElement>('[data-by="-1"]', stepper)!.disabled = !option || count <= option.qmin
  $('[data-total]', panel)!.textContent = option ? fmtToman(total(card, option, count)) : '—'
}

/** As the sheet opens, before anything was chosen or typed. */
export function drawBuySheet(panel: HTMLElement, card: ServiceCard): void {
  const option = firstOn(card.options)
  fill(panel, buyMarkup(card, {}))
  fill($('[data-options]', panel)!, optionRows(card, option))
  drawCount(panel, card, option, option?.qmin ?? 1)
  $('[data-pay]', panel)!.textContent = option ? 'پرداخت از کیف‌پول' : 'فعلاً ناموجود'
}

export function buySheet(first: ServiceCard, preselected?: string): void {
  const { id, title } = first
  let card = first
  let option = card.options.find(one => one.id === preselected && !one.soldout) ?? firstOn(card.options)
  let count = option?.qmin ?? 1
  const bound = (): void => { if (option) count = Math.min(mostOf(option), Math.max(option.qmin, count)) }

  sheet(buyMarkup(card), panel => {
    wireCardHead(panel)
    const options = $('[data-options]', panel)!
    let drawn = ''
    const form = wireForm(panel, card, () => show())

    const drawOptions = (): void => {
      const rows = optionRows(card, option, form.choice())
      if (rows.text === drawn) return
      const focused = options.contains(document.activeElement)
      fill(options, rows)
      drawn = rows.text
      if (focused) $('[aria-checked="true"]', options)?.focus({ preventScroll: true })
    }
    /** Rate, stock and options may have moved. */
    const reread = async (): Promise<void> => {
      await rereadCards()
      const fresh = findCard(id), same = fresh?.options.find(one => one.id === option?.id)
      if (!fresh) throw new Explained('این خدمت دیگر فروخته نمی‌شود — فروشگاه را دوباره باز کن')
      card = fresh
      const gone = !same || same.soldout, wanted = count
      option = gone ? firstOn(card.options) : same
      bound()
      if (gone) throw new Explained('این گزینه تمام شد')
      if (count !== wanted) throw new Explained(`فقط ${faNum(mostOf(same))} عدد مانده`)
    }

    const show = payButton(panel, {
      sale: () => ({
        seed: `svc:${id}:${option?.id}:${count}`, name: `خریدِ «${title}»`, price: option ? total(card, option, count) : null,
        path: '/shop/service-order', body: { id, option: option?.id, qty: count, ...form.body() },
      }),
      draw: short => {
        drawOptions()
        drawCount(panel, card, option, count)
        $('[data-wallet]', panel)!.classList.toggle('is-short', short > 0)
        return !option ? 'فعلاً ناموجود' : short ? 'شارژ کیف‌پول' : 'پرداخت از کیف‌پول'
      },
      reread: async () => {
        if (!form.isRight()) throw new Explained('یک مورد را بررسی کن')
        await reread()
      },
      refused: async failure => {
        if (!(failure instanceof ApiError)) return
        if (!form.mark(failure.data.field, failure.message) && failure.status === 409) await reread().catch(() => { /* the server's words say it */ })
      },
      busy: 'در حال پرداخت…',
      paid: bought => {
        form.forget()
        return orderLanded(panel, card, option, count, bought, form)
      },
    })

    panel.addEventListener('click', ({ target }) => {
      const pressed = (target as Element).closest<HTMLButtonElement>('button')
      const { option: chosen, by } = pressed?.dataset ?? {}
      if (chosen) option = card.options.find(one => one.id === chosen)
      if (by) count += Number(by)
      if (!chosen && !by) return
      bound()
      $('.form-error', panel)!.textContent = ''
      show()
    })
    $('[data-orders]', panel)!.onclick = () => void app.myServiceOrdersSheet()
    for (const ask of $$<HTMLButtonElement>('[data-ask]', panel)) ask.onclick = () => requestService(card, ask)
    if (S.guest) $('[data-pay]', panel)!.onclick = () => app.requireAuth('buy', () => buySheet(findCard(id) ?? card, option?.id))
  })
}
