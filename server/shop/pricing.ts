// What volume and time cost where no ready plan names a price.
import type { Account } from '../accounts/accounts'
import { Refusal } from '../ground/api'
import { amount, commaList, declareSettings } from '../ground/settings'

/** Abroad or inside the country. */
export type Kind = 'regular' | 'national'
export const KINDS = ['regular', 'national'] as const

declareSettings({
  price_regular_gb: '4000',
  price_regular_day: '1000',
  price_national_gb: '1500',
  price_national_day: '500',
  reseller_discount_pct: '10',
  renew_gb_steps: '5,10,20,30',
  renew_day_steps: '3,7,14',
  renew_discount_pct: '0',
  custom_gb_min: '5',
  custom_gb_max: '200',
  custom_gb_step: '5',
  custom_days: '7,10,15,30',
})

interface Rates {
  gb: number
  day: number
}
export interface Pricing extends Record<Kind, Rates> {
  reseller_discount_pct: number
  renew: { gb_steps: number[]; day_steps: number[]; discount_pct: number }
  builder: { gb_min: number; gb_max: number; gb_step: number; days: number[] }
}

const numbers = (key: string): number[] => commaList(key).map(Number)
const rates = (kind: Kind): Rates => ({ gb: amount(`price_${kind}_gb`), day: amount(`price_${kind}_day`) })

export function pricing(): Pricing {
  return {
    regular: rates('regular'),
    national: rates('national'),
    reseller_discount_pct: amount('reseller_discount_pct'),
    renew: {
      gb_steps: numbers('renew_gb_steps'),
      day_steps: numbers('renew_day_steps'),
      discount_pct: amount('renew_discount_pct'),
    },
    builder: {
      gb_min: amount('custom_gb_min'),
      gb_max: amount('custom_gb_max'),
      gb_step: amount('custom_gb_step'),
      days: numbers('custom_days'),
    },
  }
}

export function isReseller(account: Account | undefined): boolean {
  return account?.role === 'reseller'
}

/** A reseller's share in percent: their own where staff have set one. */
export function shareOf(account: Account | undefined): number {
  return account?.reseller_discount ?? amount('reseller_discount_pct')
}

/** To the Toman what the page shows: 1 - 0.07 is a little less than 0.93, and half a Toman would go the other way. */
export const less = (price: number, percent: number): number => Math.round((price * (100 - percent)) / 100)

/** A reseller's share comes off, for everybody else the price stays. */
export function forBuyer(price: number, buyer: Account | undefined): number {
  return isReseller(buyer) ? less(price, shareOf(buyer)) : price
}

export function customPrice(kind: Kind, gb: number, days: number, buyer: Account): number {
  const { gb: perGb, day } = rates(kind)
  return forBuyer(Math.round(gb * perGb + days * day), buyer)
}

/** Nothing is ever sold for a price that nobody has set. */
export function payable(price: number): number {
  if (price <= 0) throw new Refusal('قیمتِ این ترکیب تعیین نشده — یک پلنِ آماده انتخاب کن', 409)
  return price
}

export const sizeName = (gb: number, days: number): string =>
  `${gb.toLocaleString('fa')} گیگ · ${days.toLocaleString('fa')} روزه`
