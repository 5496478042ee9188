// The codes that are delivered at once: each goes to one order and never to another.
import { seconds } from '../ground/clock'
import { onLoad, table } from '../ground/state'

export interface StoredCode {
  id: number
  item: string
  option: string
  /** For one choice of the form's list; empty fits all. */
  variant: string
  code: string
  status: 'free' | 'sold' | 'burned'
  created_at?: number
  order_id?: number
  sold_at?: number
}

const pool = table('service_codes', () => ({ last: 0, list: [] as StoredCode[] }))
// Codes from before they had numbers.
onLoad.push(() => {
  for (const one of pool.list) one.id ??= ++pool.last
})

export function codesOf(item: string, option: string): StoredCode[] {
  return pool.list.filter(one => one.item === item && one.option === option)
}

/** Adds codes to an option. A code that this card has had before, sold or not, is left out. */
export function addCodes(item: string, option: string, codes: string[], variant = ''): { added: number; dup: number } {
  const known = new Set(pool.list.filter(one => one.item === item).map(({ code }) => code))
  const fresh = [...new Set(codes)].filter(code => !known.has(code))
  for (const code of fresh)
    pool.list.push({ id: ++pool.last, item, option, variant, code, status: 'free', created_at: seconds() })
  return { added: fresh.length, dup: codes.length - fresh.length }
}

/** What can be delivered at once, those for this very choice first. */
export function readyCodes(item: string, option: string, choice?: string): StoredCode[] {
  return codesOf(item, option)
    .filter(one => one.status === 'free' && (choice === undefined || !one.variant || one.variant === choice))
    .sort((one, other) => Number(!one.variant) - Number(!other.variant))
}

/** Gives codes to an order; the answer is what its customer receives. */
export function sellCodes(codes: StoredCode[], order: number): string {
  for (const one of codes) Object.assign(one, { status: 'sold', order_id: order, sold_at: seconds() })
  return codes.map(({ code }) => code).join('\n')
}

export function codesOfOrder(order: number): string[] {
  return pool.list.filter(one => one.order_id === order && one.status === 'sold').map(({ code }) => code)
}

/** Those that their buyer has seen never sell again. */
export function returnCodes(order: number, seen: boolean): void {
  for (const one of pool.list) {
    if (one.order_id !== order || one.status !== 'sold') continue
    one.status = seen ? 'burned' : 'free'
    if (!seen) for (const field of ['order_id', 'sold_at'] as const) delete one[field]
  }
}

export function isSold(id: number): boolean {
  return pool.list.some(one => one.id === id && one.status !== 'free')
}

/** Only codes that nobody has bought can be deleted. Answers how many that were. */
export function dropCodes(which: (code: StoredCode) => boolean): number {
  const before = pool.list.length
  pool.list = pool.list.filter(one => one.status !== 'free' || !which(one))
  return before - pool.list.length
}
