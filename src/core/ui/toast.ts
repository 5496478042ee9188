import { $ } from '../dom'
import { element, html } from '../markup'
import { icon } from './icons'

const SHOWN_MS = 2200
const TAPPABLE_MS = 4200
const LEAVING_MS = 260

let toastTimer: ReturnType<typeof setTimeout> | undefined

/** One short notice at the top of the screen; a new one takes the old one's place. With `onTap` it is a button, for undo and the like. A "✅" in its words is drawn as the app's own check; `good` puts one to words that have none. `during` keeps it for as long as that takes. */
export function toast(
  message: string,
  {
    onTap,
    during,
    good = message.includes('✅'),
  }: { onTap?: () => void; during?: Promise<unknown>; good?: boolean } = {},
): void {
  $('.toast')?.remove()
  clearTimeout(toastTimer)
  const content = good
    ? html`
        <span class="toast-check">${icon('check')}</span>
        <span>${message.replace('✅', '').trim()}</span>
      `
    : html`
        <span>${message}</span>
      `
  const notice = element(
    onTap
      ? html`
          <button class="toast tappable${good && ' ok'}" aria-live="polite">${content}</button>
        `
      : html`
          <div class="toast${good && ' ok'}" role="status">${content}</div>
        `,
  )
  if (onTap)
    notice.onclick = () => {
      notice.remove()
      onTap()
    }
  document.body.append(notice)
  const leave = (): void => {
    notice.classList.add('leaving')
    setTimeout(() => notice.remove(), LEAVING_MS)
  }
  if (during) during.then(leave, leave)
  else toastTimer = setTimeout(leave, onTap ? TAPPABLE_MS : SHOWN_MS)
}

/** For what has happened by itself: it isn't told while nobody looks. */
export function toastSeen(message: string): void {
  if (!message) return
  if (document.hidden) document.addEventListener('visibilitychange', () => toast(message), { once: true })
  else toast(message)
}
