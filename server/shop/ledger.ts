// Everybody's money: each change of a balance is one entry here, and nothing else changes one.
import { onWipe, type Account } from '../accounts/accounts'
import { Refusal } from '../ground/api'
import { seconds } from '../ground/clock'
import { tell } from '../ground/realtime'
import { table } from '../ground/state'

export interface Entry {
  user_id: number
  kind: 'topup' | 'purchase' | 'adjust' | 'refund' | 'referral' | 'signup' | 'bonus'
  note: string
  /** Whole Toman; money that goes out is negative. */
  amount: number
  balance_after: number
  created_at: number
}

const ledger = table('ledger', () => ({ entries: [] as Entry[] }))

onWipe.push(({ id }) => {
  ledger.entries = ledger.entries.filter(entry => entry.user_id !== id)
})

/** Called with each new entry. */
export const onEntry: ((account: Account, entry: Entry) => void)[] = []

/** Moves money, or refuses when there isn't enough. */
export function enter(account: Account, kind: Entry['kind'], amount: number, note = '', at = seconds()): void {
  const balance = account.wallet_balance
  if (balance + amount < 0) throw new Refusal('موجودی کیف پول کافی نیست', 402, { need: -amount, balance })
  account.wallet_balance += amount
  const entry = { user_id: account.id, kind, note, amount, balance_after: account.wallet_balance, created_at: at }
  ledger.entries.push(entry)
  // Its owner's other devices learn of what was bought on this one.
  if (kind === 'purchase') tell(account.id, 'wallet:updated', { amount: 0 })
  for (const told of onEntry) told(account, entry)
}

/** Each entry in its time, with the balance that it left: the demo world writes its past person by person. */
export function sortEntries(): void {
  const balances = new Map<number, number>()
  for (const entry of ledger.entries.sort((one, other) => one.created_at - other.created_at)) {
    entry.balance_after = (balances.get(entry.user_id) ?? 0) + entry.amount
    balances.set(entry.user_id, entry.balance_after)
  }
}

/** Oldest first. */
export function allEntries(): readonly Entry[] {
  return ledger.entries
}

export const isOfSales = ({ kind }: Entry): boolean => kind === 'purchase' || kind === 'refund'
/** What was taken for goods, less what was given back. */
export function earned(entries: readonly Entry[]): number {
  return entries.filter(isOfSales).reduce((sum, { amount }) => sum - amount, 0)
}

/** Newest first. */
export function entriesOf(account: Account): Entry[] {
  return ledger.entries.filter(entry => entry.user_id === account.id).reverse()
}
