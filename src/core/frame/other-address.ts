// The server's address is blocked here, and another one answers: the shell takes it by itself, in a browser it is offered.
import { syncInhousePush } from './push'
import { announce } from '../announce'
import { $ } from '../dom'
import { element, html } from '../markup'
import { answers, API_ORIGIN, pickApiOrigin, reachableAltOrigin } from '../net/origins'
import { netOk, onSilence } from '../net/status'
import { NATIVE } from '../shell'
import { soon } from '../soon'
import { S, signedIn } from '../state'

const AGAIN_MS = 30_000

let other = ''

/** On a line that is merely slow, another address is no better. */
export async function findOther(): Promise<string> {
  const [mine, found] = await Promise.all([answers(API_ORIGIN), reachableAltOrigin()])
  return mine ? '' : found
}

/** The shell's page is the same everywhere. */
export async function takeOther(): Promise<void> {
  const before = API_ORIGIN
  if (!(await pickApiOrigin()) || API_ORIGIN === before) return
  // While the app is closed, the shell fetches notices by itself: it has to learn the new address.
  syncInhousePush()
  netOk()
}

/** Never by itself: the other address is another website, where one has to sign in again. It lies where nothing is tapped without the server: over a section's title, and on the home over the name of who is signed in. */
export function offerAddress(found = other): void {
  other = found
  if (!other) return $('#cbAlt')?.remove()
  const head = $('#mainView > :is(.screen-head, .shop-head), .home-bar')
  if (!head || $('#cbAlt', head)) return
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
announce({ onSection: () => offerAddress() })

let looking = false

/** Filters refuse new connections and let open ones be, so a link that lives says nothing. One that is lost looks by itself. */
async function lookElsewhere(): Promise<void> {
  if (looking || (signedIn() && !S.socket?.connected)) return
  looking = true
  const mine = await answers(API_ORIGIN)
  if (!NATIVE) offerAddress(mine ? '' : await reachableAltOrigin())
  else if (!mine) await takeOther()
  looking = false
  if (other) soon(lookElsewhere, AGAIN_MS)
}
onSilence(() => void lookElsewhere())
