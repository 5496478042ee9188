// What is said about the network: none, a lost link, or messages still on their way. A thin line at the top edge stands for it over
// every screen. The words stand where there is room for them, in the titles of the sections and in the open chat's status line:
// they cover nothing and move nothing, and stay as long as they are true.
import { app } from '../app'
import { $ } from '../dom'
import { faNum } from '../format'
import { outside } from '../i18n/lang'
import { element, html } from '../markup'
import { isOffline, onNet } from '../net/status'
import { NATIVE } from '../shell'
import { signedIn } from '../state'
import { hear } from '../ui/hear'

/** Online, a message this young is simply being sent. */
const WAITING_MS = 4000
/** A shorter trouble isn't worth a word. */
export const UNSEEN_MS = 1000
/** A link that comes and goes must not make the words flicker. */
export const STAYS_MS = 1400

const OFFLINE = '📴 بدون اینترنت'
/** Each as the wide titles say it, and the narrow ones. */
const LINK = {
  lost: ['اتصال قطع شد — در حال اتصال مجدد…', 'در حال اتصال مجدد…'],
  unreached: ['اتصال به سرور برقرار نمی‌شود — دوباره تلاش می‌کنیم…', 'سرور در دسترس نیست'],
  back: ['✅ اتصال برقرار شد', '✅ اتصال برقرار شد'],
} as const

interface News {
  tone: 'off' | 'warn' | 'ok'
  /** As the wide titles say it, as the narrow ones do, and then for where not even that fits. */
  words: readonly string[]
}

let offline = false
let waiting = 0
let link: keyof typeof LINK | undefined
let shown: News | undefined

/** What there is to say, from the longest wording on. */
export function networkNews(): string[] {
  return shown?.words.map(words => outside.words(words)) ?? []
}

export function followNet(): void {
  let soon: ReturnType<typeof setTimeout> | undefined
  onNet(gone => {
    clearTimeout(soon)
    soon = setTimeout(() => void renderOfflineBar(isOffline()), gone ? UNSEEN_MS : 0)
  })
}

/** How the realtime link is; nothing when that is no news. */
export function sayLink(state?: keyof typeof LINK): void {
  if (link === state) return
  link = state
  draw()
  void renderOfflineBar(offline)
}

/** Counts the waiting messages anew. */
export async function renderOfflineBar(off: boolean): Promise<void> {
  offline = off
  const queued = signedIn() ? await app.outboxAll().catch(() => []) : []
  // Written in one go after the await: two countings may overlap.
  waiting = queued.filter(item => !item.failed && (offline || cut() || Date.now() - item.at > WAITING_MS)).length
  draw()
}

const cut = (): boolean => !!link && link !== 'back'

function news(): News | undefined {
  // Beside a number a small dot reads as «۰».
  const and = (words: string, queue: string): string => (waiting > 0 ? `${words} — ${queue}` : words)
  const queue = `${faNum(waiting)} پیام در صف`
  const count = `${faNum(waiting)} در صف`
  const shorter = (words: string): string[] => [
    and(words, queue),
    and(words, count),
    waiting > 0 ? `📴 ${count}` : '📴',
  ]
  if (offline) return { tone: 'off', words: [and(OFFLINE, queue), and(OFFLINE, queue), ...shorter('بدون اینترنت')] }
  // Good news only for who has seen the bad.
  if (link === 'back') return shown && { tone: 'ok', words: LINK[link] }
  if (link) return { tone: 'warn', words: [...LINK[link].map(words => and(words, queue)), ...shorter('در حال اتصال…')] }
  const sending = `در حال ارسالِ ${faNum(waiting)} پیامِ در صف…`
  return waiting > 0 ? { tone: 'off', words: [sending, sending] } : undefined
}

let heard: string | undefined
let stays = false

function draw(): void {
  const next = news()
  if (next?.words[0] === shown?.words[0]) return
  if (next?.tone !== shown?.tone) {
    if (stays) return
    stays = true
    setTimeout(() => {
      stays = false
      draw()
    }, STAYS_MS)
  }
  shown = next
  const line =
    $('.conn-bar') ??
    element(html`
      <div><span class="spoken"></span></div>
    `)
  const { style, dataset } = document.documentElement
  if (shown) {
    Object.assign(line, {
      id: shown.tone === 'off' ? 'offBar' : 'connBar',
      className: `conn-bar ${shown.tone}`,
    }).firstElementChild!.textContent = shown.words[0]!
    if (!line.isConnected) document.body.append(line)
  } else line.remove()
  dataset.network = shown?.tone ?? ''
  const [wide, narrow] = networkNews().map(words => JSON.stringify(words))
  style.setProperty('--network-news', wide ?? 'none')
  style.setProperty('--network-news-narrow', narrow ?? 'none')
  app.updateChatStatus()
  // Only the state of the network is read out, not each message that is queued or sent.
  const state = offline ? OFFLINE : link && LINK[link][0]
  if (state && state !== heard && !app.inCall()) hear(outside.words(state))
  heard = state
}

const VPN_BUSY_PHASES = ['measuring', 'connecting', 'switching']
const SETTLES_MS = 8000

/** While the VPN moves the phone's network the link drops by itself, which is no news. The phone's clock may be set back meanwhile. */
export function connBarHeld(): boolean {
  const { vpn, vpnAt } = document.documentElement.dataset
  let phase = vpn
  try {
    if (NATIVE && app.VPN.supported()) phase = app.VPN.read(true).phase
  } catch {
    /* the page's last word on it counts */
  }
  return VPN_BUSY_PHASES.includes(phase ?? '') || Math.abs(Date.now() - Number(vpnAt)) < SETTLES_MS
}
