// The link is down: it is said, and meanwhile another way to the server is looked for.
import { connBarHeld, sayLink, STAYS_MS, UNSEEN_MS } from '../core/frame/bars'
import { findOther, offerAddress, takeOther } from '../core/frame/other-address'
import { NATIVE } from '../core/shell'
import { S, signedIn } from '../core/state'

const LOOK_MS = 2000
/** With the search itself, which a silent line holds up for six seconds, whoever opens the app has another address within twenty. */
const FIRST_SEARCH_MS = 10_000
const NEXT_SEARCH_MS = 30_000

let lost = false
let said = false
let look: ReturnType<typeof setTimeout> | undefined
let search: ReturnType<typeof setTimeout> | undefined

/** Its address may have been blocked before the app was opened. Until an attempt fails, a link that takes its time is no news. */
export function linkBegun(): void {
  linkLost(FIRST_SEARCH_MS)
}

/** Looks every two seconds while the link is down: nobody else follows the VPN while a chat is on screen. */
export function linkLost(unseen = UNSEEN_MS): void {
  if (!S.socket || S.socket.connected || !signedIn()) return
  clearTimeout(look)
  const began = !lost
  lost = !connBarHeld()
  if (!lost) {
    // The search begins anew once the VPN has settled.
    clearTimeout(search)
    forget()
  } else if (began) searchIn(FIRST_SEARCH_MS)
  else if (!said) {
    said = true
    sayLink('lost')
  }
  offerAddress()
  look = setTimeout(linkLost, began && lost ? unseen : LOOK_MS)
}

export function linkBack(): void {
  clearTimeout(look)
  clearTimeout(search)
  lost = false
  if (said) look = setTimeout(sayLink, STAYS_MS)
  forget(said ? 'back' : undefined)
}

function forget(news?: 'back'): void {
  said = false
  offerAddress('')
  sayLink(news)
}

function searchIn(ms: number): void {
  clearTimeout(search)
  search = setTimeout(() => void findWay(), ms)
}

async function findWay(): Promise<void> {
  const link = S.socket
  const over = (): boolean => S.socket !== link || !!link?.connected
  if (!link || over() || connBarHeld()) return
  if (NATIVE) {
    await takeOther()
    if (over()) return
  } else {
    const found = await findOther()
    if (over() || !lost) return
    said = true
    sayLink('unreached')
    offerAddress(found)
    if (found) return
  }
  searchIn(NEXT_SEARCH_MS)
}
