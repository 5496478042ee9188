// The Android shell keeps a call alive while the phone is locked; it must know how the call stands.
import { $ } from '../../core/dom'
import { API_ORIGIN, authToken } from '../../core/net/origins'
import { bridge, Call, callLabel, inCall, join, steps } from '../call'

function syncNativeCall(): void {
  bridge('callOverLock', inCall() && steps.callFront())
  if (!inCall() || Call.status === 'incoming') {
    bridge('callStop')
    bridge('keepScreenOn', false)
    bridge('callProximity', false)
    bridge('callPip', false)
    return
  }
  const { video, t0, routes, route, speakerOn, room } = Call
  bridge(
    'callStart',
    callLabel(),
    video,
    t0,
    `${API_ORIGIN || location.origin}/api/call/leave`,
    authToken(),
    room ?? '',
  )
  bridge('keepScreenOn', video)
  bridge('callPip', video)
  const atEar = routes ? route === 'earpiece' : !speakerOn
  const screen = $('#callUI')
  bridge('callProximity', !video && atEar && !!t0 && !!screen && !screen.hidden && !document.hidden)
}

join({ syncNativeCall })
// An earlier page in this web view may have left its call's service running.
syncNativeCall()
