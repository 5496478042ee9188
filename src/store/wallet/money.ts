// What every purchase from the wallet stands on.
import { app } from '../../core/app'
import type { AppConfig } from '../../core/config'
import { switchTab } from '../../core/frame/dock'
import { api } from '../../core/net/api'
import { orderKey } from '../../core/net/order-key'
import { beginOpening } from '../../core/opening'
import { S } from '../../core/state'
import { repaintWallet } from '../../core/ui/balance'
import { closeSheet } from '../../core/ui/sheet'

/**
 * Asks for a purchase, named by its seed. Repeated after a lost answer it is the same purchase to the server;
 * only a sure answer ends that. Undefined when the session has ended: the page is about to reload.
 */
export async function payOnce<T extends { duplicate?: boolean }>(seed: string, path: string, body: object): Promise<T | undefined> {
  const answer = await api<T | undefined>(path, { method: 'POST', body: { ...body, order_key: orderKey(seed) } }).catch((failure: unknown) => {
    // Without an answer the money may be gone, and too little may be news. Besides, a lost connection is offline until something gets through.
    void refreshBalance()
    throw failure
  })
  if (!answer) return undefined
  orderKey.done(seed)
  void refreshBalance()
  return answer
}

/** What the wallet lacks for a purchase. Nothing while its balance is unknown, or while the purchase may be paid already: the server decides. */
export function missingFor(price: number, seed: string): number {
  const balance = S.me?.wallet_balance
  return balance === undefined || orderKey.open(seed) ? 0 : Math.max(0, price - Math.floor(balance))
}

/** Money has moved: the server knows how much is left. */
export async function refreshBalance(): Promise<void> {
  const reading = beginOpening('balance')
  const config = await api<AppConfig | undefined>('/config').catch(() => undefined /* what stands there stays */)
  const balance = config?.me?.wallet_balance
  if (reading.over || balance === undefined || config!.me!.id !== S.me?.id) return
  S.me.wallet_balance = balance
  repaintWallet()
}

/** The wallet's own page comes first, so that Back leads to it. */
const PAGE_MS = 350

/** Leads from a short wallet to a top-up, with what is missing filled in. */
export function goTopup(missing?: number): void {
  closeSheet()
  switchTab('wallet')
  setTimeout(() => { if (S.tab === 'wallet') void app.topupStart(missing && missing > 0 ? missing : undefined) }, PAGE_MS)
}
