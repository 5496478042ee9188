// What the page and the phone do to a call: it is shown and hidden, closed, and ended from the phone's notification.
import { callLine } from './call-line'
import { endKilledCall } from './killed'
import { $ } from '../../core/dom'
import { IS_IOS } from '../../core/frame/platform'
import { NATIVE } from '../../core/shell'
import { S } from '../../core/state'
import { bridge, Call, inCall, steps } from '../call'

/** Back never hangs up. False when the call screen isn't in front. */
export function leaveCallScreen(): boolean {
  const screen = $('#callUI')
  if (screen?.classList.contains('ended')) return (screen.remove(), true)
  if (!screen || !steps.callFront()) return false
  const inner = $<HTMLElement & { _close?: () => void }>('.call-routes, .call-alert', screen)
  if (inner?._close) inner._close()
  else if (inner) inner.remove()
  else if (Call.status !== 'incoming' || !bridge('moveToBack')) steps.minimizeCall()
  return true
}

/** The button in the phone's call notification. Without a call it is a leftover of an earlier page. */
function hangUp(): void {
  if (!inCall()) steps.syncNativeCall()
  else if (Call.status === 'incoming') steps.declineCall()
  else steps.endCall()
}

/** The server then frees the place at once. A ring goes on for other devices, and an iPhone's page may still come back; the shell tells by itself. */
function leave({ persisted }: PageTransitionEvent): void {
  if (persisted || NATIVE || IS_IOS || !inCall() || Call.status === 'incoming' || !Call.room) return
  // The queue would be too slow now. Should this get lost, the next page writes it.
  const line = callLine('-cancelled')
  if (line) S.socket?.emit('message:send', line)
  navigator.sendBeacon('/api/call/leave', new Blob([JSON.stringify({ room: Call.room })], { type: 'application/json' }))
}

Object.assign(window, { __veskHangup: hangUp })
addEventListener('pagehide', leave)
document.addEventListener('visibilitychange', () => {
  // The tab that was in a call may have crashed, and its user gone on to this one.
  if (!inCall()) return void (document.hidden || endKilledCall())
  steps.syncNativeCall()
  if (!document.hidden) void steps.reviveCall()
})
