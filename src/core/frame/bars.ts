// The strip at the very top: no network, or messages still on their way.
import { app } from '../app'
import { $ } from '../dom'
import { faNum } from '../format'
import { element, html, nodes } from '../markup'
import { NATIVE } from '../shell'
import { signedIn } from '../state'

const HEIGHT_UNKNOWN = 34
/** Online, a message this young is simply being sent. */
const WAITING_MS = 4000

/** Draws, updates or removes the strip. */
export async function renderOfflineBar(off: boolean): Promise<void> {
  const waiting = await waitingMessages(off)
  // Looked up only now: two drawings may overlap.
  let strip = $('#offBar')
  if (!off && !waiting) strip?.remove()
  else {
    if (!strip) document.body.append(strip = element(html`<div id="offBar" class="conn-bar off" role="status"></div>`))
    strip.replaceChildren(nodes(off
      ? html`📴 بدون اینترنت${waiting > 0 && ` · ${faNum(waiting)} پیام در صف`}`
      : html`<span class="spinner"></span>در حال ارسالِ ${faNum(waiting)} پیامِ در صف…`))
  }
  syncConnBarHeight()
}

async function waitingMessages(off: boolean): Promise<number> {
  if (!signedIn()) return 0
  const queued = await app.outboxAll().catch(() => [])
  return queued.filter(item => !item.failed && (off || Date.now() - item.at > WAITING_MS)).length
}

/** The screens begin below the strip. */
export function syncConnBarHeight(): void {
  requestAnimationFrame(() => {
    const strip = $('.conn-bar')
    document.documentElement.style.setProperty('--connbar-h', strip ? `${strip.offsetHeight || HEIGHT_UNKNOWN}px` : '0px')
  })
}

const VPN_BUSY_PHASES = ['measuring', 'connecting', 'switching']
const SETTLES_MS = 8000

/** While the VPN moves the phone's network the link drops by itself, which is no news. */
export function connBarHeld(): boolean {
  const { vpn, vpnAt } = document.documentElement.dataset
  let phase = vpn
  try {
    if (NATIVE && app.VPN.supported()) phase = app.VPN.read(true).phase
  } catch { /* the page's last word on it counts */ }
  return VPN_BUSY_PHASES.includes(phase ?? '') || Date.now() - (Number(vpnAt) || 0) < SETTLES_MS
}
