import { flowOf } from '../../core/pure/shop-rules'
import { buySheet } from './buy-sheet'
import { findCard } from './card-parts'
import { quoteSheet } from './quote-sheet'
import { requestSheet } from './request'

/** Opens the sheet that fits a card, on one of its options if that is on sale. */
export function openCard(id: string, option?: string): void {
  const card = findCard(id)
  if (!card) return
  const flow = flowOf(card)
  if (flow === 'quote') quoteSheet(card, option)
  else if (flow === 'chat' || !card.options.length) requestSheet(card)
  else buySheet(card, option)
}
