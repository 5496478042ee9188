// The screens that Back returns to.
import { S } from '../state'

export interface NavEntry {
  area: 'shop' | 'chat'
  tab: string
  /** The admin console's section; empty on every other screen. */
  adm: string
}

/** `back` is true while Back itself moves, so that its move isn't remembered. */
export const NAV: { stack: NavEntry[]; back: boolean } = { stack: [], back: false }
const KEPT = 30

export function navHere(): NavEntry {
  const tab = S.tab || 'home'
  return { area: S.area || 'shop', tab, adm: tab === 'admin' ? S.adminSeg || 'home' : '' }
}

export function navSame(one?: NavEntry, other?: NavEntry): boolean {
  return !!one && !!other && one.area === other.area && one.tab === other.tab && one.adm === other.adm
}

/** Remembers the screen that is about to be left, unless the move leads to where the page already is. */
export function navNote(to?: Partial<NavEntry>, from: NavEntry = navHere()): void {
  if (NAV.back || !S.tab) return
  if (to && navSame({ ...from, ...to }, from)) return
  if (!navSame(NAV.stack.at(-1), from)) NAV.stack.push(from)
  if (NAV.stack.length > KEPT) NAV.stack.shift()
}

/** A new page takes this one's place, in the same entry of the history, and opens there what this one shows. */
export function renewPage(address: string = addressHere()): void {
  history.replaceState(history.state, '', address)
  location.reload()
}

function addressHere(): string {
  const { area, tab } = navHere()
  return `/?go=${area === 'chat' ? area : tab}${S.activeChat ? `&chat=${S.activeChat.id}` : ''}`
}
