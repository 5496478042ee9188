// Tells the server whether somebody is looking at this page: it pushes a notice only when no page of the person is in front.
import { once } from '../once'
import { PHONE_BRIDGE } from '../shell'
import { S } from '../state'

/** On a phone a page that isn't in front is hidden. A desktop window can stay visible with nobody at it, so it reports focus and use. */
export const FOCUS_PRESENCE: boolean = !PHONE_BRIDGE && !(globalThis.matchMedia?.('(pointer: coarse)').matches ?? false)

/** How often a page in use says so; the server forgets a silent one after three minutes. */
const REPEAT = 30_000

let awaySent: boolean | undefined
let awaySentAt = 0

export function pageAway(): boolean {
  if (document.hidden) return true
  try {
    return FOCUS_PRESENCE && !document.hasFocus()
  } catch {
    return false /* a web view that can't tell */
  }
}

export function sendAway(away: boolean, link: Pick<NonNullable<typeof S.socket>, 'emit'> | null = S.socket): void {
  awaySent = away
  awaySentAt = Date.now()
  link?.emit('client:away', { away })
}

/**
 * Still gets out while a phone freezes the page. Without the link's id the server marks every page of the account. That is how a
 * dead link is counted out; that this page is in front says nothing of the others, and its next link tells it.
 */
export function presenceBeacon(state: 'away' | 'active'): void {
  const sid = S.socket?.id ?? ''
  if (!sid && state === 'active') return
  try {
    navigator.sendBeacon(`/api/presence/${state}`, new Blob([JSON.stringify({ sid })], { type: 'application/json' }))
  } catch {
    /* no beacons here; the link has told it too */
  }
}

export function wireFocusPresence(): void {
  if (FOCUS_PRESENCE) once('focus presence', wire)
}

function wire(): void {
  // One tick later, because focus that moves into a frame of this page is still this page's.
  addEventListener('blur', () => {
    setTimeout(() => {
      if (pageAway() && !awaySent) sendAway(true)
    })
  })
  addEventListener('focus', () => {
    if (!pageAway()) sendAway(false)
  })
  const used = (): void => {
    if ((awaySent !== false || Date.now() - awaySentAt > REPEAT) && !pageAway()) sendAway(false)
  }
  for (const event of ['pointerdown', 'keydown', 'wheel', 'mousemove'])
    addEventListener(event, used, { passive: true, capture: true })
}
