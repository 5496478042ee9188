// What the shop did with an order: the customer is told, and what is open of it is read anew.
import { $ } from '../../core/dom'
import { toast } from '../../core/ui/toast'
import type { ServiceOrder } from '../types'
import { bringOrder } from './kept-orders'
import { openOrder, rereadWallet } from './order-page'

export type OrderNews = Partial<ServiceOrder> & { ev?: string }

const SAY: Record<string, (title: string) => string> = {
  note: title => `💬 پیامی دربارهٔ سفارشِ «${title}»`,
  quoted: title => `💰 قیمتِ «${title}» اعلام شد`,
  progress: title => `⏳ سفارشِ «${title}» در حال انجام است`,
  done: title => `✅ سفارشِ «${title}» تحویل شد`,
  rejected: title => `↩️ سفارشِ «${title}» انجام نشد — پولت برگشت`,
  declined: title => `↩️ درخواستِ «${title}» انجام نشد`,
  expired: title => `⌛ مهلتِ پرداختِ «${title}» تمام شد`,
}

export function hearOrder({ id, item_title, status = 'pending', ev = status }: OrderNews): void {
  const words = SAY[ev === 'note' || ev === 'quoted' ? ev : status]?.(item_title || 'سفارش')
  if (!words || !id) return
  if (status === 'rejected') void rereadWallet()
  const open = $(`[data-order-page="${id}"], [data-all-orders]`)
  const isWriting = !!open && !!$<HTMLTextAreaElement>('textarea:focus', open)?.value
  toast(words, open && !isWriting ? {} : { onTap: () => openOrder(id) })
  open?.dispatchEvent(new Event('news'))
  // Its own page reads it by itself.
  if (!open?.dataset.orderPage) bringOrder(id)
}
