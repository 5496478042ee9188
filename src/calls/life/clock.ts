// The call's timers: how long it may ring and connect, and how long it has lasted.
import { $ } from '../../core/dom'
import { fmtDur } from '../../core/format'
import { Sound } from '../../core/sound/sound'
import { Call, CONNECT_MS, join, RING_MS, steps } from '../call'

/** By the page's own clock: the phone's may be set during the call. */
let connectedAt = 0
/** Seconds since the first sound; 0 before. While no link stands it stands still: a call that ends so has lasted until then. */
export function lasted(): number {
  return Call.t0 && ((Call.brokenAt || performance.now()) - connectedAt) / 1000
}

function stop(timer: ReturnType<typeof setTimeout> | null): void {
  if (timer) clearTimeout(timer)
}

export function stopTimers(): void {
  const { timer, ringTimer, connectTimer, flashTimer } = Call
  for (const one of [timer, ringTimer, connectTimer, flashTimer]) stop(one)
}

export function stopRingTimer(): void {
  stop(Call.ringTimer)
  Call.ringTimer = null
}

function armRingTimer(): void {
  stop(Call.ringTimer)
  Call.ringTimer = setTimeout(() => {
    if (!Call.t0) steps.endCall('no answer')
  }, RING_MS)
}

function armConnectTimer(): void {
  stopRingTimer()
  stop(Call.connectTimer)
  Call.connectTimer = setTimeout(() => {
    if (!Call.t0) steps.endCall('no media')
  }, CONNECT_MS)
}

function startCallTimer(): void {
  stop(Call.timer)
  Call.timer = setInterval(showTime, 1000)
}

function showTime(): void {
  for (const id of ['#callTimer', '#pipTimer']) {
    const place = $(id)
    if (place) place.textContent = Call.t0 ? fmtDur(Math.floor(lasted())) : ''
  }
}

/** The screen isn't drawn anew: at this moment that could interrupt the picture that is just coming in. */
function showLive(): void {
  const screen = $('#callUI')
  screen?.classList.add('live')
  $('.call-photo', screen ?? undefined)?.classList.remove('calling')
  const camera = $<HTMLButtonElement>('#cVideo')
  $('#callStatusText')?.replaceChildren()
  if (camera) camera.disabled = false
  showTime()
  steps.syncPeerView()
}

function markConnected(): void {
  if (Call.t0) return
  Call.t0 = Date.now()
  connectedAt = performance.now()
  Call.status = 'connected'
  Sound.stopAllLoops()
  Sound.play('connect')
  stopRingTimer()
  stop(Call.connectTimer)
  Call.connectTimer = null
  showLive()
  startCallTimer()
  steps.startStatsMonitor()
  steps.syncNativeCall()
}

join({ armRingTimer, armConnectTimer, startCallTimer, markConnected })
