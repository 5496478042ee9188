// Covers the app until the code is typed. Only a call stays in sight and in reach.
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { faNum } from '../../core/format'
import { closeTopLayer } from '../../core/frame/layers'
import { element, html } from '../../core/markup'
import { S } from '../../core/state'
import { leaveFullScreen } from '../../core/ui/full-screen'
import { icon } from '../../core/ui/icons'
import { holdFocus } from '../../core/ui/layer'
import { isLockOn, tryCode, waitLeft } from './code'
import { codeField, TypedCode } from './code-field'
import './lock.css'

const AWAY_MS = 30_000
const CALL = '#callUI, #callPip, #callBar'
const ASK = 'رمز عددی را وارد کنید'
/** A screen reader knows a page this long after it has loaded. */
const READ_MS = 500

export function showLockScreen(): void {
  const account = S.me?.id ?? 0
  if ($('#lockScreen') || !isLockOn(account)) return
  const screen = element(html`
    <div id="lockScreen">
      <span class="lock-art">${icon('lock-keyhole')}</span>
      <h1 tabindex="-1"><bdi>${S.appName}</bdi></h1>
      <label for="lockIn">${ASK}</label>
      ${codeField('lockIn')}
      <p class="form-error" id="lockError" role="alert"></p>
    </div>
  `)
  const typed = new TypedCode('lockIn', screen, () => void check())
  const { field } = typed
  field.setAttribute('aria-describedby', 'lockError')
  leaveFullScreen()
  document.body.classList.add('app-locked')
  document.body.append(screen)
  holdFocus(screen, field)
  // Over a call's buttons no keyboard may rise, and digits typed there would be lost tries.
  if (app.callFront()) $('#callUI')!.focus({ preventScroll: true })
  else sayOncePageIsThere(screen, field)
  screen.onclick = () => field.focus({ preventScroll: true })
  if (waitLeft(account)) holdBack(screen, field, account)

  let checking = false
  async function check(): Promise<void> {
    const code = typed.text
    if (code) say(screen, '')
    if (!code || checking) return
    checking = true
    const answer = await tryCode(code, account).finally(() => {
      checking = false
    })
    if (answer === 'open') unlock(screen)
    else if (answer === 'wrong') {
      typed.text = ''
      say(screen, 'رمز اشتباه است')
      if (waitLeft(account)) holdBack(screen, field, account)
      // More was typed meanwhile.
    } else if (typed.text !== code) void check()
  }
}

/** Whoever listens to a page that is still coming misses where the focus went: digits would lead from heading to heading. */
function sayOncePageIsThere(screen: HTMLElement, field: HTMLInputElement): void {
  const again = (): void => {
    // Whoever has touched the page has found the field.
    if (navigator.userActivation?.hasBeenActive || document.activeElement !== field) return
    $('h1', screen)!.focus({ preventScroll: true })
    requestAnimationFrame(() => field.focus({ preventScroll: true }))
  }
  const wait = (): unknown => setTimeout(again, READ_MS)
  if (document.readyState === 'complete') wait()
  else addEventListener('load', wait, { once: true })
}

function unlock(screen: HTMLElement): void {
  document.body.classList.remove('app-locked')
  screen.remove()
}

/** Without words the code isn't wrong, or not known to be. */
function say(screen: HTMLElement, error: string): void {
  $('#lockError', screen)!.textContent = error
  screen.classList.remove('wrong')
  if (!error) return
  // Only a style that was gone in between shakes the field again.
  screen.getBoundingClientRect()
  screen.classList.add('wrong')
}

/** After many wrong codes nothing can be typed for a while. */
function holdBack(screen: HTMLElement, field: HTMLInputElement, account: number): void {
  const label = $('label', screen)!
  field.readOnly = true
  // A fixed name for the field: otherwise its label, which counts down now, would be read out each second.
  field.setAttribute('aria-label', ASK)
  const count = (): void => {
    const seconds = Math.ceil(waitLeft(account) / 1000)
    label.textContent = seconds
      ? `${seconds > 90 ? `${faNum(Math.ceil(seconds / 60))} دقیقهٔ` : `${faNum(seconds)} ثانیهٔ`} دیگر دوباره امتحان کن`
      : ASK
    if (seconds && screen.isConnected) return
    clearInterval(counting)
    field.readOnly = false
    say(screen, '')
    field.focus({ preventScroll: true })
  }
  const counting = setInterval(count, 1000)
  count()
}

/** Anybody can set the phone's clock back, and the page's own time may stand still while the phone sleeps: the longer one counts. */
const clocks = (): number[] => [Date.now(), performance.now()]

/** Locks again whoever comes back after a while. */
export function lockOnReturn(): void {
  let leftAt: number[] | undefined
  const look = (): void => {
    if (document.hidden) {
      leftAt ??= clocks()
      return
    }
    const left = leftAt
    leftAt = undefined
    if (left && clocks().some((now, at) => Math.abs(now - left[at]!) > AWAY_MS)) showLockScreen()
  }
  document.addEventListener('visibilitychange', look)
  // Some phones freeze the page without another word.
  addEventListener('pagehide', () => {
    leftAt ??= clocks()
  })
  addEventListener('pageshow', look)
}

/** Keys, and files that are pasted or dropped, belong to the lock or to a call: whoever else listens on the page hears nothing. */
export function keepEventsFromLocked(): void {
  for (const kind of ['keydown', 'paste', 'dragover', 'drop'] as const) {
    addEventListener(
      kind,
      event => {
        if (!$('#lockScreen') || (event.target instanceof Element && event.target.closest(CALL))) return
        event.stopImmediatePropagation()
        // A call that has ended leaves the focus nowhere: the key is still meant for the code.
        if (event instanceof KeyboardEvent && !$('#lockScreen :focus')) $('#lockIn')!.focus({ preventScroll: true })
        const escape = event instanceof KeyboardEvent && event.key === 'Escape'
        if (escape) closeTopLayer()
        if (escape || event instanceof DragEvent) event.preventDefault()
      },
      true,
    )
  }
}
