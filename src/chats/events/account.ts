// Notices to the account: alerts for administrators, money, orders.
import { showAdminAlert } from '../admin-alert'
import { app } from '../../core/app'
import type { AppConfig } from '../../core/config'
import { fmtToman } from '../../core/format'
import { renderNav } from '../../core/frame/dock'
import { api } from '../../core/net/api'
import { S } from '../../core/state'
import { repaintWallet } from '../../core/ui/balance'
import { I } from '../../core/ui/icons'

export function adminAlert({ title, body }: { title: string; body?: string }): void {
  if (S.me?.role !== 'admin') return
  showAdminAlert(title, body)
  S.adminUnseen = (S.adminUnseen ?? 0) + 1
  renderNav()
}

/** A payment into the wallet was approved. */
export async function walletUpdated({ amount }: { amount: number }): Promise<void> {
  S.walletPending = undefined
  const balance = await api<AppConfig>('/config').then(config => config.me?.wallet_balance, () => undefined)
  if (S.me && balance !== undefined) {
    S.me.wallet_balance = balance
    repaintWallet()
    if (S.tab === 'wallet') void app.loadWallet()
  }
  if (amount > 0) app.giftBurst('کیف پول شارژ شد! 🎉', `${fmtToman(amount)} به موجودیت اضافه شد`, I.wallet)
}
