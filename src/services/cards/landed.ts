// What follows an order that went through.
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { faNum } from '../../core/format'
import { I } from '../../core/ui/icons'
import { closeSheet } from '../../core/ui/sheet'
import { toast } from '../../core/ui/toast'
import type { ServiceCard, ServiceOption, ServiceOrder } from '../types'

/** `order` is missing when only the wallet told of it. */
export async function orderLanded(panel: HTMLElement, card: ServiceCard, option: Pick<ServiceOption, 'title'> | undefined, count: number, { order, again }: { order?: unknown; again?: boolean }): Promise<void> {
  const made = order as ServiceOrder | undefined, isQuote = card.mode === 'quote'
  const show = (): void => void (made ? app.openServiceOrder(made.id, made) : app.myServiceOrdersSheet())
  if (again) toast(isQuote ? 'این درخواست قبلاً ثبت شده بود' : 'این سفارش قبلاً ثبت شده بود')
  const title = isQuote ? 'درخواستت ثبت شد!' : made?.status === 'done' ? 'تحویل شد!' : 'سفارشت ثبت شد!'
  if (panel.isConnected) closeSheet()
  // Something else stands open by now, perhaps half written.
  else if ($('.sheet-overlay')) return toast(title, { onTap: show })
  if (again) return show()
  const item = !option ? card.title : option.title.includes(card.title) ? option.title : `${card.title} · ${option.title}`
  await app.rewardPopup({
    title, tone: 'violet', icon: made?.status === 'done' ? I.bolt : I.spark,
    sub: isQuote ? `${card.title} — قیمت را همین‌جا اعلام می‌کنیم`
      : `${item}${count > 1 ? ` ×${faNum(count)}` : ''} — ${made?.status === 'done' ? 'همین الان در صفحهٔ سفارش ببین' : 'آماده که شد خبرت می‌کنیم'}`,
  })
  if (!$('.sheet-overlay')) show()
}
