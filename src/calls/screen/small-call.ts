// A call beside the rest of the app: a small window with a picture, or a bar where there is none. Its sound comes from the hidden screen.
import './small-call.css'
import { backInside, makeDraggable } from './dragging'
import { CI } from './icons'
import { focusPeer, peerShowsVideo, play } from './people'
import { $, $$ } from '../../core/dom'
import { fmtDur } from '../../core/format'
import { element, fill, html, type Markup } from '../../core/markup'
import { keepSecondTap } from '../../core/ui/double-taps'
import { bridge, Call, callLabel, isGroupCall, join, nameOf, steps, type CallPeer } from '../call'
import { noteFocus, returnFocus } from '../focus'
import { lasted } from '../life/clock'

function minimizeCall(): void {
  const screen = $('#callUI:not(.ended)')
  if (!screen) return
  $('.call-routes', screen)?.remove()
  screen.hidden = true
  // At the ear the phone would darken the chat.
  bridge('callProximity', false)
  steps.syncCallFront()
  steps.syncNativeCall()
  renderPip()
  returnFocus()
}

function restoreCall(): void {
  noteFocus()
  clear()
  setCallBarH(false)
  const screen = $('#callUI:not(.ended)')
  if (screen) {
    screen.hidden = false
    screen.focus({ preventScroll: true })
  }
  steps.syncCallFront()
  steps.syncNativeCall()
}

function clear(): void {
  $('#callPip')?.remove()
  $('#callBar')?.remove()
}

function setCallBarH(on: boolean): void {
  const { style, classList } = document.documentElement
  style.setProperty('--callbar-h', on ? '40px' : '0px')
  classList.toggle('call-bar', on)
}

const ringsHere = (): boolean => Call.status === 'incoming'
const time = (): string => (Call.t0 ? fmtDur(Math.floor(lasted())) : '')
const who = (): Markup =>
  isGroupCall() && !ringsHere()
    ? html`
        ${callLabel()}
      `
    : html`
        <bdi>${nameOf(Call.peerInfo)}</bdi>
      `

function renderPip(): void {
  if (!$('#callUI[hidden]')) return
  const shown = Call.video && !ringsHere() ? [focusPeer(), ...Call.peers.values()].find(peerShowsVideo) : undefined
  if (shown) showWindow(shown)
  else showBar()
  setCallBarH(!shown)
}

/** Shows the small window. One that is there already stays: its picture plays, and a finger may hold it. */
function showWindow({ stream }: CallPeer): void {
  $('#callBar')?.remove()
  const small = $('#callPip') ?? openWindow()
  const picture = $<HTMLVideoElement>('video', small)!
  small.setAttribute('aria-label', `بازگشت به تماس با ${isGroupCall() ? callLabel() : nameOf(Call.peerInfo)}`)
  if (picture.srcObject !== stream) picture.srcObject = stream
  play(picture)
}

/** Where a finger has left it; where it began as long as that lies outside, as under a keyboard. */
function putInPlace(small: HTMLElement): void {
  if (Call.pipPos) Object.assign(small.style, Call.pipPos, { right: 'auto', bottom: 'auto' })
  backInside(small)
}
addEventListener('resize', () => $$('#callPip').forEach(putInPlace))

function openWindow(): HTMLElement {
  const small = element(html`
    <div id="callPip" role="button" tabindex="0">
      <video id="pipVid" playsinline autoplay></video>
      <span id="pipTimer" dir="auto" translate="yes">${time()}</span>
      <button id="pipEnd" class="icon-button end" aria-label="پایان تماس">${CI.end}</button>
    </div>
  `)
  // The attribute does nothing on an element that was made by a script.
  $<HTMLVideoElement>('video', small)!.muted = true
  makeDraggable(small, restoreCall, () => {
    Call.pipPos = { left: small.style.left, top: small.style.top }
  })
  small.onkeydown = ({ key, target }) => {
    if (key === 'Enter' && target === small) restoreCall()
  }
  const end = $('#pipEnd', small)!
  end.onpointerdown = event => event.stopPropagation()
  end.onclick = event => {
    event.stopPropagation()
    steps.endCall()
  }
  keepSecondTap(small)
  document.body.append(small)
  putInPlace(small)
  return small
}

function barState(): string {
  if (ringsHere()) return 'برای پاسخ بزنید'
  return time() || Call.stText || (Call.status === 'connecting' ? 'در حال اتصال…' : 'در حال زنگ زدن…')
}

function showBar(): void {
  $('#callPip')?.remove()
  const bar = $('#callBar') ?? openBar()
  const rings = ringsHere()
  bar.classList.toggle('ringing', rings)
  fill(
    bar,
    html`
      <button id="cbarBack">
        <i></i>
        <span class="one-line">
          ${
            rings
              ? html`
                  تماس ورودی از ${who()}
                `
              : isGroupCall()
                ? 'بازگشت به تماس گروهی'
                : html`
                    بازگشت به تماس با ${who()}
                  `
          }
        </span>
        <i></i>
        <span id="pipTimer" dir="auto" translate="yes">${barState()}</span>
      </button>
      ${
        !rings &&
        html`
          <button id="cbarMute" class="icon-button" aria-label="بی‌صدا"></button>
        `
      }
      <button id="pipEnd" class="icon-button end" aria-label="${rings ? 'رد تماس' : 'پایان تماس'}">${CI.end}</button>
    `,
  )
  steps.updateMuteBtn()
}

function openBar(): HTMLElement {
  const bar = element(html`
    <div id="callBar"></div>
  `)
  bar.onclick = ({ target }) => {
    const button = (target as Element).closest('button')?.id
    if (button === 'cbarBack') restoreCall()
    else if (button === 'cbarMute') steps.toggleMute()
    else if (button === 'pipEnd') steps[ringsHere() ? 'declineCall' : 'endCall']()
  }
  keepSecondTap(bar)
  document.body.append(bar)
  return bar
}

join({ minimizeCall, restoreCall, renderPip, setCallBarH })
