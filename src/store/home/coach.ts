// The one-time pointer that shows a new buyer where to tap.
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { flowOn } from '../../core/frame/startup-cards'
import { element, html } from '../../core/markup'
import { S } from '../../core/state'
import { screenBusy } from '../../core/ui/screen-busy'
import { situation, tunnel } from './switch-state'
import { rowOf } from './switch-table'

const RETRY_MS = 120
const TRIES = 30
const DEAF_MS = 350
const SHOWN_MS = 9000
const LEAVING_MS = 260
/** The ball inside the globe's picture. */
const BALL = 186 / 270
const BUBBLE_HEIGHT = 64
const EDGE = 8

let dismissLast = (): void => {
  /* none so far */
}

/** Points at the home's globe; `done` runs once the pointer is gone, or when it finds no place. */
export function homeCoach(
  done: () => void = () => {
    /* nobody waits */
  },
): void {
  dismissLast()
  if (flowOn('coach')) place(done, TRIES)
  else done()
}

function place(done: () => void, tries: number): void {
  const target = $('.power .globe') ?? $('.power')
  const box = target?.getBoundingClientRect()
  // Over a running tunnel the tap would end it, and before the new service is known it leads to the store.
  const connects = ['connect', 'change', 'copy'].includes(rowOf(situation(), tunnel()).tap)
  if (S.tab === 'home' && box?.width && connects && !screenBusy()) return point(target!, box, done)
  if (tries > 1) setTimeout(() => place(done, tries - 1), RETRY_MS)
  else done()
}

function point(target: HTMLElement, box: DOMRect, done: () => void): void {
  const [title, line] = app.VPN.supported()
    ? ['حالا VPN رو روشن کن', 'روی کره بزن؛ بهترین سرور خودکار انتخاب می‌شود']
    : ['روی کره بزن تا لینک اشتراکت کپی شود', 'بعد در برنامهٔ VPNات (مثل Streisand یا V2Box) واردش کن']
  const size = Math.round(Math.min(box.width, box.height) * (target.matches('.globe') ? BALL : 1)) + 22
  const middle = [box.left + box.width / 2, box.top + box.height / 2] as const
  const coach = element(html`
    <div class="coach" role="status">
      <span
        class="coach-ring"
        style="left: ${middle[0] - size / 2}px; top: ${middle[1] - size / 2}px; width: ${size}px; height: ${size}px"></span>
      <div class="coach-bubble">
        <b>${title}</b>
        <span>${line}</span>
        <i></i>
      </div>
    </div>
  `)
  document.body.append(coach)

  const bubble = $('.coach-bubble', coach)!
  const { offsetWidth: width, offsetHeight } = bubble
  const height = offsetHeight || BUBBLE_HEIGHT
  const above = box.top - height - 18 > EDGE
  const left = Math.max(EDGE, Math.min(innerWidth - width - EDGE, middle[0] - width / 2))
  coach.classList.toggle('below', !above)
  bubble.style.left = `${left}px`
  bubble.style.top = `${above ? box.top - height - 14 : box.bottom + 14}px`
  $('i', bubble)!.style.left = `${middle[0] - left}px`

  const listening = new AbortController()
  const dismiss = (): void => {
    if (listening.signal.aborted) return
    listening.abort()
    coach.classList.add('leaving')
    setTimeout(() => {
      coach.remove()
      done()
    }, LEAVING_MS)
  }
  dismissLast = dismiss
  // Only listens: the touch, the key or Back still does its work.
  setTimeout(() => {
    if (listening.signal.aborted) return
    for (const kind of ['pointerdown', 'keydown', 'popstate'])
      addEventListener(kind, dismiss, { capture: true, signal: listening.signal })
  }, DEAF_MS)
  addEventListener('resize', dismiss, { signal: listening.signal })
  setTimeout(dismiss, SHOWN_MS)
}
