// Discount codes: what they take off, and when they don't.
import type { Account } from '../accounts/accounts'
import { Refusal } from '../ground/api'
import { attempt } from '../ground/attempts'
import { seconds } from '../ground/clock'
import { allSales } from './sales'
import { table } from '../ground/state'

export interface DiscountCode {
  id: number
  /** Capital letters, digits, "-" and "_". */
  code: string
  kind: 'percent' | 'fixed'
  /** Percent or Toman. */
  value: number
  /** 0 is any number. */
  max_uses: number
  /** Seconds; 0 is never. */
  expires_at: number
  per_user_once: boolean
  active: 0 | 1
}

const discounts = table('discounts', () => ({ last: 0, codes: [] as DiscountCode[] }))

export function addDiscount(code: Pick<DiscountCode, 'code' | 'kind' | 'value'> & Partial<DiscountCode>): DiscountCode {
  const added = { max_uses: 0, expires_at: 0, per_user_once: false, active: 1 as const, ...code, id: ++discounts.last }
  discounts.codes.push(added)
  return added
}

export function discountCodes(): DiscountCode[] {
  return discounts.codes
}
export function usesOf({ id }: DiscountCode): number {
  return allSales().filter(sale => sale.discount_id === id).length
}

export interface Discount {
  discount_id: number
  discount: number
  final: number
}

/** What a code takes off this price for this person, or the reason why it doesn't. */
export function discountOn(buyer: Account, typed: string, price: number): Discount {
  const right = attempt({ [`discount:${buyer.id}`]: 30 })
  const code = discounts.codes.find(one => one.active && one.code === typed.trim().toUpperCase())
  if (!code) throw new Refusal('این کد معتبر نیست', 404)
  right()
  const uses = allSales().filter(sale => sale.discount_id === code.id)
  if (code.expires_at && code.expires_at <= seconds()) throw new Refusal('مهلتِ این کد تمام شده', 409)
  if (code.per_user_once && uses.some(sale => sale.user_id === buyer.id))
    throw new Refusal('این کد را قبلاً استفاده کرده‌ای', 409)
  if (code.max_uses && uses.length >= code.max_uses) throw new Refusal('ظرفیتِ این کد تمام شده', 409)
  const discount = Math.min(price, code.kind === 'percent' ? Math.floor((price * code.value) / 100) : code.value)
  return { discount_id: code.id, discount, final: price - discount }
}
