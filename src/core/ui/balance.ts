import { $, $$ } from '../dom'
import { faWallet, fmtWallet } from '../format'

/** Writes the balance wherever it stands on screen: money moved, and the screen stayed. */
export function repaintWallet(): void {
  for (const place of $$('[data-balance]')) place.textContent = fmtWallet()
  $('#hbWalletBal')?.replaceChildren(faWallet())
}
