import { $, $$ } from '../dom'
import { faWallet, fmtWallet } from '../format'
import { S } from '../state'

/** Writes the balance wherever it stands on screen: money moved, and the screen stayed. */
export function repaintWallet(): void {
  for (const place of $$('[data-balance]')) place.textContent = fmtWallet()
  $('#hbWalletBal')?.replaceChildren(faWallet())
  // What a pay button does depends on it.
  for (const button of $$('[data-pay]')) button.dispatchEvent(new Event('money'))
}

let asked = 0
let newest = 0

/** Begin before the server is asked, and hand the balance over: while money moves, answers overtake each other, and the one asked for last counts. */
export function askBalance(): (balance: number) => void {
  const turn = ++asked
  return balance => {
    if (S.me && turn > newest) {
      newest = turn
      S.me.wallet_balance = balance
    }
    repaintWallet()
  }
}
