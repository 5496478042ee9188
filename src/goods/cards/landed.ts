// What follows an order that went through.
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { faNum } from '../../core/format'
import { toneOf } from '../../core/pure/shop-rules'
import { I } from '../../core/ui/icons'
import { closeSheet } from '../../core/ui/sheet'
import { toast } from '../../core/ui/toast'
import { bringOrder, keepOrder } from '../orders/kept-orders'
import type { ServiceCard, ServiceOption, ServiceOrder } from '../types'
import type { CardForm } from './card-form'

export async function orderLanded(
  panel: HTMLElement,
  card: ServiceCard,
  option: Pick<ServiceOption, 'title'> | undefined,
  count: number,
  { order, again, duplicate }: { order?: unknown; again?: boolean; duplicate?: unknown },
  form: CardForm,
): Promise<void> {
  // Closed first, so that nobody taps its pay button again.
  const watched = panel.isConnected
  if (watched) closeSheet()
  const made = order as ServiceOrder
  if (!again) {
    keepOrder(made)
    bringOrder(made.id)
  }
  const isQuote = card.mode === 'quote'
  // The order holds the form as the first try has sent it. What its buyer has corrected since goes as a message about the order.
  const correction = again || duplicate ? form.correction(made) : ''
  const show = (): void => void app.openServiceOrder(made.id, made, correction)
  if (again && !correction) toast(isQuote ? 'این درخواست قبلاً ثبت شده بود' : 'این سفارش قبلاً ثبت شده بود')
  const title = isQuote ? 'درخواستت ثبت شد!' : made.status === 'done' ? 'تحویل شد!' : 'سفارشت ثبت شد!'
  // Whoever has gone on to something else gets only a notice. With a correction the order opens, unless another sheet is there: the corrected words exist nowhere else.
  if ((!watched && !correction) || $('.sheet-overlay')) return toast(title, { onTap: show })
  if (again || correction) return show()
  const item = !option
    ? card.title
    : option.title.includes(card.title)
      ? option.title
      : `${card.title} · ${option.title}`
  await app.rewardPopup({
    title,
    tone: toneOf(card.tone),
    icon: made.status === 'done' ? I.bolt : I.spark,
    sub: isQuote
      ? `${card.title} — قیمت را همین‌جا اعلام می‌کنیم`
      : `${item}${count > 1 ? ` ×${faNum(count)}` : ''} — ${made.status === 'done' ? 'همین الان در صفحهٔ سفارش ببین' : 'آماده که شد خبرت می‌کنیم'}`,
  })
  if (!$('.sheet-overlay')) show()
}
