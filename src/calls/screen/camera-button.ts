import { setButton } from './buttons'
import { CI } from './icons'
import { $ } from '../../core/dom'
import { Call, camOn, join, sendCallState, steps } from '../call'

async function toggleCam(): Promise<void> {
  const { local, gen } = Call
  const over = (): boolean => Call.local !== local || Call.gen !== gen
  if (Call.camBusy || !local) return
  if (camOn()) return steps.camOffNow()
  if (!Call.video) return steps.upgradeToVideo()
  Call.camBusy = true
  let failed: unknown
  try {
    await steps.addCameraTrack()
  } catch (reason) {
    failed = reason
  }
  if (over()) return
  Call.camBusy = false
  updateCamBtn()
  if (!failed) {
    sendCallState()
    return steps.renderPip()
  }
  steps.callFlash(steps.camError(failed))
  if (steps.maybeVoiceAgain()) sendCallState(true)
}

function updateCamBtn(): void {
  const on = camOn()
  $('#callUI')?.classList.toggle('self-off', Call.video && !on && Call.status !== 'incoming')
  $('#callUI [data-self]')?.classList.toggle('has-video', Call.video && on)
  const flip = $<HTMLButtonElement>('#cFlip')
  if (flip) flip.disabled = !on
  setButton($('#cCam'), on, on ? CI.cam : CI.camOff)
}

join({ toggleCam, updateCamBtn })
