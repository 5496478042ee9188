// The link is down: it is said, and meanwhile another way to the server is looked for.
import { $ } from '../core/dom'
import { connBarHeld, sayLink, STAYS_MS, UNSEEN_MS } from '../core/frame/bars'
import { element, html } from '../core/markup'
import { syncInhousePush } from '../core/frame/push'
import { API_ORIGIN, ownAddressAnswers, pickApiOrigin, reachableAltOrigin } from '../core/net/origins'
import { NATIVE } from '../core/shell'
import { S, signedIn } from '../core/state'

const LOOK_MS = 2000
/** With the search itself, which a silent line holds up for six seconds, whoever opens the app has another address within twenty. */
const FIRST_SEARCH_MS = 10_000
const NEXT_SEARCH_MS = 30_000

let lost = false
let said = false
/** Another address that answers. */
let other = ''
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
  other = ''
  $('#cbAlt')?.remove()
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
    const before = API_ORIGIN
    await pickApiOrigin()
    // While the app is closed, the shell fetches notices by itself: it has to learn the new address.
    if (API_ORIGIN !== before) syncInhousePush()
    if (over()) return
  } else {
    const [answers, found] = await Promise.all([ownAddressAnswers(), reachableAltOrigin()])
    if (over() || !lost) return
    said = true
    sayLink('unreached')
    // On a line that is merely slow, another address is no better.
    other = answers ? '' : found
    if (other) return offerAddress()
  }
  searchIn(NEXT_SEARCH_MS)
}

/** Never by itself: the other address is another website, where one has to sign in again. It lies where nothing is tapped without the server: over a section's title, and on the home over the name of who is signed in. */
function offerAddress(): void {
  const head = $('#mainView > .screen-head, .home-bar')
  if (!other || !head || $('#cbAlt', head)) return
  const button = element(html`
    <button id="cbAlt">
      <small>اتصال به سرور برقرار نمی‌شود</small>
      رفتن به نشانیِ جایگزین
    </button>
  `)
  button.onclick = () => {
    location.href = `${other}/`
  }
  head.append(button)
}
