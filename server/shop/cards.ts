// Service cards: what is on the shelf, and how many are left.
import { servedCard, type ShopFigures } from '../../src/core/pure/served-card'
import type { ServiceCard, StoredCard } from '../../src/goods/types'
import { amount, declareSettings, setting } from '../ground/settings'
import { table } from '../ground/state'
import { readyCodes } from './cards-codes'
import { coinRates } from './coins'

declareSettings({ services_enabled: '1', svc_fee_usd: '0.5', svc_quote_days: '3' })

const shelf = table('service_cards', () => ({ list: [] as StoredCard[] }))
/** How many may still be sold, by card and option; absent without a limit. */
const stock = table('service_stock', (): Record<string, number> => ({}))

/** In the shelf's order, hidden ones too. */
export function allCards(): readonly StoredCard[] {
  return shelf.list
}
export function cardOf(id: string): StoredCard | undefined {
  return shelf.list.find(card => card.id === id)
}

/** Puts a card in the place of the one with its id; a new one goes where `place` says, or to the shelf's end. */
export function putCard(card: StoredCard, place = shelf.list.length): StoredCard {
  const at = shelf.list.findIndex(({ id }) => id === card.id)
  const put = { ...card, rev: (shelf.list[at]?.rev ?? card.rev ?? 0) + 1 }
  shelf.list.splice(at < 0 ? place : at, at < 0 ? 0 : 1, put)
  return put
}

/** Takes a card off the shelf, its stock with it. */
export function removeCard(id: string): { at: number; stock: Record<string, number> } {
  const at = shelf.list.findIndex(card => card.id === id)
  const left = stockOf(id)
  shelf.list.splice(at, 1)
  for (const option of Object.keys(left)) delete stock[stockKey(id, option)]
  return { at, stock: left }
}

/** Cards that the new order doesn't name, because they came meanwhile, keep their places. */
export function orderCards(ids: string[]): void {
  const named = ids.flatMap(id => cardOf(id) ?? [])
  const moved = new Set(named)
  shelf.list = shelf.list.map(card => (moved.has(card) ? named.shift()! : card))
}

const stockKey = (item: string, option: string): string => `${item}:${option}`
/** What is left by option, of those with a limit. */
export function stockOf(item: string): Record<string, number> {
  const start = stockKey(item, '')
  return Object.fromEntries(
    Object.entries(stock).flatMap(([key, count]) => (key.startsWith(start) ? [[key.slice(start.length), count]] : [])),
  )
}
/** Sets how many are left; null takes the limit away. */
export function setStock(item: string, option: string, count: number | null): void {
  if (count === null) delete stock[stockKey(item, option)]
  else stock[stockKey(item, option)] = count
}
/** Does nothing where there is no limit. */
export function changeStock(item: string, option: string, by: number): void {
  const key = stockKey(item, option)
  if (stock[key] !== undefined) stock[key] += by
}

const figuresOf = ({ id }: StoredCard): ShopFigures => ({
  rate: coinRates().usd_toman,
  fee: Number(setting('svc_fee_usd')),
  stock: option => stock[stockKey(id, option)],
  ready: option => readyCodes(id, option).length,
  readyFor: option => {
    const kept = readyCodes(id, option).map(({ variant }) => variant)
    return kept.every(Boolean) ? [...new Set(kept)] : undefined
  },
})
/** A card as customers receive it, at today's rate. */
export function served(card: StoredCard): ServiceCard {
  return servedCard(card, figuresOf(card))
}

/** In the shelf's order. */
export function servedCards(): ServiceCard[] {
  return shelf.list.filter(({ on }) => on).map(served)
}

export const quoteDays = (): number => amount('svc_quote_days')
