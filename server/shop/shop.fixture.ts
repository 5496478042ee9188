// For the shop's tests: people with money, and one plan to buy.
import { accountOf } from '../accounts/accounts'
import { enter } from './ledger'
import { addPlan, type StoredPlan } from './plans'
import { ask, newcomer, type Answer, type Newcomer } from '../ground/trial'

/**
 * Gives the shop's tests short ways to set up people, money and plans, to order, and to read
 * services back. Setting up partly calls the ledger and plans directly, while orders, reading and
 * the control calls for clock, settings and panel go through `ask` like requests. A test makes a
 * customer and a plan first, then orders and reads as that customer.
 */
export async function customer(username: string, toman = 0): Promise<Newcomer> {
  const person = await newcomer(username)
  // The money comes in as a ledger entry, and a customer with 0 gets no entry at all.
  if (toman) enter(accountOf(person.user.id)!, 'bonus', toman)
  return person
}

export const balanceOf = ({ user }: Newcomer): number => accountOf(user.id)!.wallet_balance

let keys = 0
/**
 * A new key for each call, so that two orders in a test count as two and not as one sent again.
 */
export const newKey = (): string => `trial-key-${++keys}`

export const monthly = (more: Partial<StoredPlan> = {}): StoredPlan =>
  addPlan({ title: 'ماهانه', service_type: 'regular', gb: 20, days: 30, price: 79_500, ...more })

export function order(
  who: Newcomer,
  body: object,
): Promise<Answer<{ duplicate?: boolean; error?: string; need?: number; price?: number }>> {
  // `body` is spread last, so a test can give its own order_key and send the same order twice.
  return ask('POST /orders', { as: who, body: { custom_name: '', order_key: newKey(), ...body } })
}

export interface Owned {
  id: number
  status: string
  gb: number
  days: number
  price: number
  expiry_at: number
  service_type: string
  note: string
  gb_left: number
  auto_renew: boolean
}
export interface Live {
  sub_url: string
  links: string[]
  copy_links: string[]
  used: number
  totalGB: number
  expiryTime: number
  enable: boolean
}

export async function owned(who: Newcomer): Promise<Owned[]> {
  return (await ask<{ services: Owned[] }>('GET /services', { as: who })).body.services
}
export async function read(
  who: Newcomer,
  id: number,
  caps = 'ech',
): Promise<{ service: Owned; live: Live; error?: string }> {
  return (
    await ask<{ service: Owned; live: Live }>(`GET /services/${id}`, { as: who, headers: { 'X-Client-Caps': caps } })
  ).body
}

export const DAY = 86_400
/**
 * Takes seconds and sends milliseconds: pass(DAY) sends 86,400,000.
 */
export const pass = (seconds: number): Promise<unknown> => ask('POST /_control/clock', { body: { ms: seconds * 1000 } })
export const set = (settings: object): Promise<unknown> => ask('POST /_control/settings', { body: settings })
export const panel = (body: object): Promise<unknown> => ask('POST /_control/panel', { body })
