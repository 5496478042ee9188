// The download page that stands before the app where the service wants it installed. Guests may go on looking around; members are held.
import { installGateKind, type Platform } from './platform'
import { app } from '../core/app'
import { $ } from '../core/dom'
import { startGates } from '../core/frame/notif-gate'
import { startApp } from '../core/frame/start'
import { late } from '../core/late'
import { element, html } from '../core/markup'
import { S } from '../core/state'
import { holdFocus } from '../core/ui/layer'
import { toast } from '../core/ui/toast'

export const room = late(() => import('./room'))

/** The device whose page the visitor picked in place of their own. */
let picked: Platform | '' = ''

export function pickDevice(platform: Platform | ''): void {
  picked = platform
}

/** Shows or refreshes it; false when this browser needs none. `reason` is what a guest was about to do. */
export function showInstallGate(reason = ''): boolean {
  const kind = installGateKind()
  const shown = $('#installGate')
  if (!kind) {
    shown?.remove()
    picked = ''
    return false
  }
  if (!S.guest) S.gateHeld = true
  const gate =
    shown ??
    element(html`
      <div
        id="installGate"
        class="gate-ov dlp-ov"
        role="dialog"
        aria-modal="true"
        aria-label="نصبِ اپ"
        tabindex="-1"></div>
    `)
  if (!shown) {
    document.body.append(gate)
    holdFocus(gate, gate)
  }
  const view = picked || kind
  const shows = [kind, view, S.guest, reason].join('|')
  // Drawn anew it would lose an open code and the place.
  if (gate.dataset.shows === shows) return true
  gate.dataset.shows = shows
  room.into(gate, ({ drawGate }) => {
    if (gate.dataset.shows === shows) drawGate(gate, kind, view, reason)
  })
  gate.scrollTop = 0
  return true
}

/** Somebody has signed in at the gate, or it was lifted: the app starts, unless they have to install it too. */
export function passInstallGate(then?: () => void): void {
  if (showInstallGate()) return toast('ورود و استفاده فقط داخلِ اپِ نصب‌شده است')
  S.gateHeld = false
  startApp()
  if (!S.guest) app.e2eeSetup().catch(reason => console.error('[gate] key', reason))
  startGates()
  then?.()
}

/** The settings were read anew: the gate may have gone. */
export function lookAgain(): void {
  if (S.gateHeld && !showInstallGate()) passInstallGate()
}
