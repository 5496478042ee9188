// Service cards: what is on the shelf, how many are left, and the codes that are delivered at once.
import { total } from '../../src/services/shop-rules'
import type { ServiceCard, ServiceOption } from '../../src/services/types'
import { amount, declareSettings, setting } from '../ground/settings'
import { table } from '../ground/state'
import { coinRates } from './coins'

export interface StoredOption {
  id: string
  /** Absent means on. */
  on?: boolean
  title: string
  sub?: string
  badge?: string
  /** A price in dollars, or else in Toman. */
  usd?: number
  toman?: number
  qmin?: number
  qmax?: number
  /** A code card without codes: its orders wait for staff, or nothing is sold. */
  empty?: 'manual' | 'soldout'
}

export interface StoredCard extends Omit<ServiceCard, 'options' | 'quote_options' | 'fx' | 'round'> {
  on: boolean
  /** For who has bought it. */
  guide?: string
  /** Staff's own note. */
  memo?: string
  options: StoredOption[]
  /** In dollars, once an order; empty is the shop's fee. */
  fee_usd?: number | ''
  /** Toman for a dollar; empty is the shop's rate. */
  rate?: number | ''
  round?: number
}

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

function servedOption(card: StoredCard, option: StoredOption, fx: number): ServiceOption | undefined {
  const { id, title, sub, badge, toman = 0, qmin = 1, qmax = 1, empty } = option
  const fixed = toman > 0 ? toman : 0, usd = fixed ? 0 : option.usd ?? 0
  if (option.on === false || !title.trim() || !(fixed || (usd > 0 && fx > 0))) return undefined
  const codes = card.kind === 'code' ? readyCodes(card.id, id) : []
  const limits = [stock[stockKey(card.id, id)], card.kind === 'code' && empty === 'soldout' ? codes.length : undefined].filter(limit => limit !== undefined)
  const left = limits.length ? Math.min(...limits) : undefined
  const served = { id, title, sub, badge, fixed, usd, fee: fixed ? 0 : Number(card.fee_usd ?? '') || (card.fee_usd === 0 ? 0 : Number(setting('svc_fee_usd'))), qmin, qmax, price: 0 }
  return {
    ...served, price: total({ fx, round: card.round ?? 1000 }, served, 1), left, soldout: left !== undefined && left < qmin, instant: codes.length > 0,
    ...codes.length && codes.every(({ variant }) => variant) && { instant_for: [...new Set(codes.map(({ variant }) => variant))] },
  }
}

/** A card as customers receive it, at today's rate. */
export function served(card: StoredCard): ServiceCard {
  const { id, title, desc, long, icon, tone, tag, tag_color, category, kind, note, fields, ask, options } = card
  const isQuote = kind === 'quote', mode = isQuote ? 'quote' : card.mode
  const fx = Math.floor(Number(card.rate)) || coinRates().usd_toman
  return {
    id, title, desc, long, icon, tone, tag, tag_color, category, kind, note, fields, ask, mode, fx, round: card.round === 10_000 ? 10_000 : 1000,
    options: isQuote || mode === 'chat' ? [] : options.flatMap(option => servedOption(card, option, fx) ?? []),
    ...isQuote && { quote_options: options.filter(({ on }) => on !== false).map(({ id, title, sub, badge }) => ({ id, title, sub, badge })) },
  }
}

/** In the shelf's order. */
export function servedCards(): ServiceCard[] { return shelf.list.filter(({ on }) => on).map(served) }

export const quoteDays = (): number => amount('svc_quote_days')
