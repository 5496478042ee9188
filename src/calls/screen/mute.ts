import { CI } from './icons'
import { setButton } from './buttons'
import { $, $$ } from '../../core/dom'
import { fill } from '../../core/markup'
import { Call, join, sendCallState, steps } from '../call'

function toggleMute(): void {
  const track = Call.local?.getAudioTracks()[0]
  if (!track) return
  // A microphone that has gone is shown as off, so a tap on the button wants it back.
  if (track.readyState === 'ended' && !Call.routing) {
    track.enabled = true
    Call.muted = false
    sendCallState()
    return void steps.reviveCall()
  }
  track.enabled = !track.enabled
  Call.muted = !track.enabled
  updateMuteBtn()
  sendCallState()
}

function updateMuteBtn(): void {
  const track = Call.local?.getAudioTracks()[0]
  const muted = !!Call.local && !(track?.enabled && track.readyState === 'live')
  $('#callUI [data-self] .tile-name > .icon')?.toggleAttribute('hidden', !muted)
  setButton($('#cMute'), muted, muted ? CI.micOff : CI.mic)
  for (const button of $$('#cbarMute')) {
    setButton(button, muted)
    fill(button, muted ? CI.micOff : CI.mic)
  }
}

join({ toggleMute, updateMuteBtn })
