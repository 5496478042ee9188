import { faNum } from '../format'
import { html, type Markup, type Part } from '../markup'
import './gates.css'

// An iPad may call itself a Mac; only its touch screen gives it away.
export const IS_IOS: boolean =
  /iPhone|iPad|iPod/.test(navigator.userAgent) || (navigator.platform === 'MacIntel' && navigator.maxTouchPoints > 1)

/** The page runs as the installed web app. */
export function isStandalone(): boolean {
  return (
    (globalThis.matchMedia?.('(display-mode: standalone)').matches ?? false) ||
    (navigator as { standalone?: boolean }).standalone === true
  )
}

/** Tells the style sheet that the app has the whole screen, and whose. */
export function markStandalone(): void {
  if (isStandalone()) document.documentElement.dataset.standalone = IS_IOS ? 'ios' : 'android'
}

/** A numbered list of what to do, each step with an icon or none. */
export function gateSteps(rows: readonly (readonly [icon: Markup | '', text: Part])[]): Markup {
  return html`
    <ol class="gate-steps">
      ${rows.map(
        ([icon, text], at) => html`
          <li>
            <span class="gate-step-number">${faNum(at + 1)}</span>
            ${
              icon &&
              html`
                <span class="mark-box">${icon}</span>
              `
            }
            <span>${text}</span>
          </li>
        `,
      )}
    </ol>
  `
}
