// Service cards: what is on the shelf, how many are left, and the codes that are delivered at once.
import { servedCard, type ShopFigures } from '../../src/core/pure/served-card'
import type { ServiceCard, StoredCard } from '../../src/services/types'
import { amount, declareSettings, setting } from '../ground/settings'
import { table } from '../ground/state'
import { coinRates } from './coins'

export interface StoredCode {
  item: string
  option: string
  /** For one choice of the form's list; empty fits all. */
  variant: string
  code: string
  status: 'free' | 'sold' | 'burned'
  order_id?: number
}

declareSettings({ svc_enabled: '1', svc_fee_usd: '0.5', svc_quote_days: '3' })

const shelf = table('service_cards', () => ({ list: [] as StoredCard[] }))
/** How many may still be sold, by card and option; absent without a limit. */
const stock = table('service_stock', (): Record<string, number> => ({}))
const pool = table('service_codes', () => ({ list: [] as StoredCode[] }))

/** Puts a card at the shelf's end, or in the place of the one with its id. */
export function putCard(card: StoredCard): void {
  const at = shelf.list.findIndex(({ id }) => id === card.id)
  if (at < 0) shelf.list.push(card)
  else shelf.list[at] = card
}
export function cardOf(id: string): StoredCard | undefined { return shelf.list.find(card => card.id === id) }

const stockKey = (item: string, option: string): string => `${item}:${option}`
export function setStock(item: string, option: string, count: number): void { stock[stockKey(item, option)] = count }
/** Does nothing where there is no limit. */
export function changeStock(item: string, option: string, by: number): void {
  const key = stockKey(item, option)
  if (stock[key] !== undefined) stock[key] += by
}

export function addCodes(item: string, option: string, codes: string[], variant = ''): void {
  const known = new Set(pool.list.filter(one => one.item === item).map(({ code }) => code))
  for (const code of new Set(codes)) if (!known.has(code)) pool.list.push({ item, option, variant, code, status: 'free' })
}

/** What can be delivered at once, those for this very choice first. */
export function readyCodes(item: string, option: string, choice?: string): StoredCode[] {
  return pool.list.filter(one => one.item === item && one.option === option && one.status === 'free' && (choice === undefined || !one.variant || one.variant === choice))
    .sort((one, other) => Number(!one.variant) - Number(!other.variant))
}

/** Those that their buyer has seen never sell again. */
export function returnCodes(order: number, seen: boolean): void {
  for (const one of pool.list) {
    if (one.order_id !== order || one.status !== 'sold') continue
    one.status = seen ? 'burned' : 'free'
    if (!seen) delete one.order_id
  }
}

const figuresOf = ({ id }: StoredCard): ShopFigures => ({
  rate: coinRates().usd_toman, fee: Number(setting('svc_fee_usd')),
  stock: option => stock[stockKey(id, option)], ready: option => readyCodes(id, option).length,
  readyFor: option => {
    const kept = readyCodes(id, option).map(({ variant }) => variant)
    return kept.every(Boolean) ? [...new Set(kept)] : undefined
  },
})
/** A card as customers receive it, at today's rate. */
export function served(card: StoredCard): ServiceCard { return servedCard(card, figuresOf(card)) }

/** In the shelf's order. */
export function servedCards(): ServiceCard[] { return shelf.list.filter(({ on }) => on).map(served) }

export const quoteDays = (): number => amount('svc_quote_days')
