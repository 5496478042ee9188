import { $, $$ } from '../dom'
import { faWallet, fmtWallet } from '../format'

/** Writes the balance wherever it stands on screen: money moved, and the screen stayed. */
export function repaintWallet(): void {
  for (const place of $$('[data-balance]')) place.textContent = fmtWallet()
  $('#hbWalletBal')?.replaceChildren(faWallet())
  // What a pay button does depends on it.
  for (const button of $$('[data-pay]')) button.dispatchEvent(new Event('money'))
}
