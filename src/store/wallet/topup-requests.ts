// The open requests to fill the wallet, as far as this page knows them. The server keeps one open at a time.
import { app } from '../../core/app'
import { tellFailure } from '../../core/failures'
import { api } from '../../core/net/api'
import { snapChange } from '../../core/net/copies'
import { unlessDone } from '../../core/net/unless-done'
import { S } from '../../core/state'
import { busyButton } from '../../core/ui/busy'
import { uiConfirm } from '../../core/ui/questions'
import { toast } from '../../core/ui/toast'
import { isOpen, readWallet, type TopupRequest, type WalletAnswer } from './wallet-records'

const READ_MS = 6000
/** A photo on a slow link takes its time. */
export const RECEIPT_MS = 120_000

/** "No open request" is taken from memory, because the server refuses a second one anyway. An open one is read anew: it may have been decided. */
export async function openTopups(): Promise<TopupRequest[]> {
  if (S.walletPending?.length === 0) return []
  const answer = await readWallet(READ_MS).catch(() => undefined /* what was known stays */)
  if (answer) S.walletPending = (answer.topups ?? []).filter(isOpen)
  return S.walletPending ?? []
}

/** Whoever has just paid finds that on this device, also when the line or the app dies now. */
function keepOpen(open: readonly TopupRequest[]): void {
  void snapChange<WalletAnswer>('/wallet', wallet => ({
    ...wallet,
    topups: [...open, ...(wallet.topups?.filter(one => !isOpen(one)) ?? [])],
  }))
}

/** After each change of the open requests. */
export function reloadWallet(): void {
  if (S.walletPending) keepOpen(S.walletPending)
  if (S.tab === 'wallet') void app.loadWallet()
}

export function receiptSent(id: number): void {
  const request = S.walletPending?.find(one => one.id === id)
  if (request) request.has_receipt = 1
  reloadWallet()
}

/** Asks first; then the button is busy. True once the request is gone. */
export async function closeTopup(id: number, hasReceipt: boolean, button: HTMLButtonElement): Promise<boolean> {
  const sure = await uiConfirm(
    hasReceipt
      ? 'رسیدِ این درخواست فرستاده شده و در حالِ بررسی است.\nاگر واقعاً واریز کرده‌ای، آن را نبند — با بستن، رسیدت هم حذف می‌شود.\n\nباز هم بسته شود؟'
      : 'این درخواستِ شارژ بسته شود؟\nاگر هنوز واریز نکرده‌ای، بستنش بی‌خطر است و می‌توانی درخواستِ تازه بسازی.',
    { danger: hasReceipt },
  )
  let closed = false
  if (sure)
    await busyButton(button, '', async () => {
      closed = await deleteTopup(id)
    })
  return closed
}

async function deleteTopup(id: number): Promise<boolean> {
  try {
    // Another tab may have been first, too.
    await unlessDone(api(`/wallet/topup/${id}`, { method: 'DELETE' }), async () => {
      const { topups } = await readWallet(READ_MS)
      return !!topups && !topups.some(one => one.id === id)
    })
    S.walletPending = S.walletPending?.filter(one => one.id !== id)
    toast('درخواست بسته شد')
    return true
  } catch (failure) {
    tellFailure(failure)
    return false
  } finally {
    reloadWallet() /* also when refused: it may have been decided meanwhile */
  }
}
