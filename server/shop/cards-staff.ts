// What staff do with orders of service cards. Until their screens ask for it, trials do.
import type { OrderStatus } from '../../src/services/types'
import { accountOf } from '../accounts/accounts'
import { control, done, Refusal } from '../ground/api'
import { bodyOf, id, maybe, oneOf, text, whole } from '../ground/checks'
import { seconds } from '../ground/clock'
import { quoteDays } from './cards'
import { undoOrder } from './cards-buying'
import { orderOf, tellOrder, watchQuote, type StoredOrder } from './cards-orders'

/** From which states each step may be taken. */
const FROM: Record<'quoted' | 'declined' | 'progress' | 'done' | 'rejected', OrderStatus[]> = {
  quoted: ['quote_wait', 'quoted'], declined: ['quote_wait', 'quoted'], progress: ['pending'], done: ['pending', 'progress', 'done'], rejected: ['pending', 'progress', 'done'],
}
export type Step = keyof typeof FROM

/** `words` are the note with a price, the goods, or the reason. */
export function stepOrder(order: StoredOrder, step: Step, { price = 0, words = '' }: { price?: number; words?: string } = {}): void {
  if (!FROM[step].includes(order.status)) throw new Refusal('وضعیتِ این سفارش عوض شده', 409)
  const now = seconds()
  if (step === 'quoted') {
    if (price < 1000) throw new Refusal('قیمت را بنویس')
    Object.assign(order, { price, quote_note: words, quoted_at: now, expires_at: now + quoteDays() * 86_400 })
  } else if (step === 'progress') order.progress_at = now
  else if (step === 'done') Object.assign(order, { delivery: words, done_at: now })
  else {
    if (step === 'rejected') {
      undoOrder(accountOf(order.user_id)!, order)
      delete order.delivery
    }
    order.reason = words
  }
  order.status = step
  watchQuote(order)
  tellOrder(order)
}

export function answerOrder(order: StoredOrder, words: string): void {
  order.notes.push({ admin: true, text: words, at: seconds() })
  tellOrder(order, 'note')
}

control.post('/service-orders', async c => {
  const asked = await bodyOf(c, { id, step: oneOf('note', 'quoted', 'declined', 'progress', 'done', 'rejected'), price: maybe(whole()), words: maybe(text(2000)) })
  const order = orderOf(asked.id)
  if (!order) throw new Refusal('یافت نشد', 404)
  if (asked.step === 'note') answerOrder(order, asked.words ?? '')
  else stepOrder(order, asked.step, asked)
  return done(c)
})
