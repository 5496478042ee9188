// What is said at the top edge about the network: none, or messages still on their way. It lies over the screens and moves nothing.
import { app } from '../app'
import { $ } from '../dom'
import { faNum } from '../format'
import { element, html, type Markup } from '../markup'
import { NATIVE } from '../shell'
import { signedIn } from '../state'

/** Online, a message this young is simply being sent. */
const WAITING_MS = 4000

/** Draws, updates or removes the notice. */
export async function renderOfflineBar(off: boolean): Promise<void> {
  const waiting = await waitingMessages(off)
  // Looked up only now: two drawings may overlap.
  const bar = $('#offBar')
  if (!off && !waiting) return bar?.remove()
  showBar('offBar', 'off', off
    ? html`📴 بدون اینترنت${waiting > 0 && ` · ${faNum(waiting)} پیام در صف`}`
    : html`<span class="spinner"></span>در حال ارسالِ ${faNum(waiting)} پیامِ در صف…`)
}

/** Its words fade after a while and leave a line at the edge; the same words drawn again don't come back. */
export function showBar(id: 'offBar' | 'connBar', kind: string, words: Markup): HTMLElement {
  const bar = $(`#${id}`) ?? element(html`<div id="${id}" role="status"></div>`)
  const said = element(html`<span class="conn-words">${words}</span>`)
  bar.className = `conn-bar ${kind}`
  if (bar.dataset.said !== said.textContent) bar.replaceChildren(said)
  bar.dataset.said = said.textContent
  if (!bar.isConnected) document.body.append(bar)
  return bar
}

async function waitingMessages(off: boolean): Promise<number> {
  if (!signedIn()) return 0
  const queued = await app.outboxAll().catch(() => [])
  return queued.filter(item => !item.failed && (off || Date.now() - item.at > WAITING_MS)).length
}

const VPN_BUSY_PHASES = ['measuring', 'connecting', 'switching']
const SETTLES_MS = 8000

/** While the VPN moves the phone's network the link drops by itself, which is no news. The phone's clock may be set back meanwhile. */
export function connBarHeld(): boolean {
  const { vpn, vpnAt } = document.documentElement.dataset
  let phase = vpn
  try {
    if (NATIVE && app.VPN.supported()) phase = app.VPN.read(true).phase
  } catch { /* the page's last word on it counts */ }
  return VPN_BUSY_PHASES.includes(phase ?? '') || Math.abs(Date.now() - Number(vpnAt)) < SETTLES_MS
}
