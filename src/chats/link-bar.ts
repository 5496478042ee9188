// The notice that the link is down, and the search for another way to the server meanwhile.
import { $ } from '../core/dom'
import { connBarHeld, showBar } from '../core/frame/bars'
import { html } from '../core/markup'
import { syncInhousePush } from '../core/frame/push'
import { API_ORIGIN, pickApiOrigin, reachableAltOrigin } from '../core/net/origins'
import { NATIVE } from '../core/shell'
import { S, signedIn } from '../core/state'

const LOOK_MS = 2000
const FIRST_SEARCH_MS = 18_000
const NEXT_SEARCH_MS = 30_000
const GOOD_NEWS_MS = 1400
/** As long as the style sheet keeps the notice back. */
export const UNSEEN_MS = 1000

let lostAt = 0
let look: ReturnType<typeof setTimeout> | undefined
let search: ReturnType<typeof setTimeout> | undefined

const strip = (): HTMLElement | null => $('#connBar')

/** Looks every two seconds while the link is down: nobody else follows the VPN while a chat is on screen. */
export function linkLost(): void {
  clearTimeout(look)
  if (!S.socket || S.socket.connected || !signedIn()) return
  if (connBarHeld()) {
    // The search begins anew once the VPN has settled.
    clearTimeout(search)
    if ($('#connBar.warn')) strip()?.remove()
  } else if (!strip()) {
    lostAt = Date.now()
    showBar('connBar', 'warn', html`<span class="spinner"></span>اتصال قطع شد — در حال اتصال مجدد…`)
    searchIn(FIRST_SEARCH_MS)
  }
  look = setTimeout(linkLost, LOOK_MS)
}

export function linkBack(): void {
  clearTimeout(look)
  clearTimeout(search)
  // Nobody has seen a word of a cut this short.
  if (Date.now() - lostAt < UNSEEN_MS) strip()?.remove()
  if (!strip()) return
  const bar = showBar('connBar', 'ok', html`✅ اتصال برقرار شد`)
  setTimeout(() => { if (bar.isConnected && bar.classList.contains('ok')) bar.remove() }, GOOD_NEWS_MS)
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
    // Notices are fetched there too, once the app is left.
    if (API_ORIGIN !== before) syncInhousePush()
    if (over()) return
  } else {
    const other = await reachableAltOrigin()
    if (over() || !strip()) return
    // Never by itself: the other address is another website, where one has to sign in again.
    if (other) return offerAddress(other)
    showBar('connBar', 'warn', html`<span class="spinner"></span>اتصال به سرور برقرار نمی‌شود — دوباره تلاش می‌کنیم…`)
  }
  searchIn(NEXT_SEARCH_MS)
}

function offerAddress(origin: string): void {
  const bar = showBar('connBar', 'warn offer', html`اتصال به سرور برقرار نمی‌شود <button id="cbAlt">رفتن به نشانیِ جایگزین</button>`)
  $('#cbAlt', bar)!.onclick = () => { location.href = `${origin}/` }
}
