// The sheet that a tap on a card would open, for who is still making the card.
import { fill } from '../../core/markup'
import { flowOf } from '../../core/pure/shop-rules'
import type { ServiceCard } from '../types'
import { drawBuySheet } from './buy-sheet'
import { quoteMarkup } from './quote-sheet'
import { requestMarkup } from './request'

/** Draws it whole; nothing in it is wired. */
export function drawCardSheet(panel: HTMLElement, card: ServiceCard): void {
  const flow = flowOf(card)
  if (flow === 'quote') fill(panel, quoteMarkup(card, card.quote_options?.[0], {}))
  else if (flow === 'chat' || !card.options.length) fill(panel, requestMarkup(card))
  else drawBuySheet(panel, card)
}
