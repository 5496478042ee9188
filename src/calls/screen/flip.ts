// From the front camera to the one on the back, and round again.
import { stopCamera, useCamera } from '../media/camera'
import { Call, camOn, join, sendCallState, steps } from '../call'

async function open(video: MediaTrackConstraints): Promise<MediaStreamTrack> {
  return (await navigator.mediaDevices.getUserMedia({ video })).getVideoTracks()[0]!
}

/** The one on that side, else any other one. */
async function openOther(side: string, current?: string): Promise<MediaStreamTrack> {
  try {
    return await open({ facingMode: { exact: side } })
  } catch (reason) {
    const other = (await navigator.mediaDevices.enumerateDevices()).find(
      ({ kind, deviceId }) => kind === 'videoinput' && deviceId && deviceId !== current,
    )
    if (!other) throw reason
    return open({ deviceId: { exact: other.deviceId } })
  }
}

async function flipCamera(): Promise<void> {
  const { local, gen, facing } = Call
  const old = local?.getVideoTracks()[0]
  const over = (): boolean => Call.local !== local || Call.gen !== gen
  if (!Call.video || !old || Call.camBusy) return
  Call.camBusy = true
  const take = async (opening: Promise<MediaStreamTrack>, side: typeof facing): Promise<void> => {
    const track = await opening
    if (over()) track.stop()
    else await useCamera(track, side)
  }
  const { deviceId } = old.getSettings()
  // Phones open no second camera while the first one is on.
  await stopCamera(old)
  const side = facing === 'environment' ? 'user' : 'environment'
  try {
    await take(openOther(side, deviceId), side)
  } catch (reason) {
    if (over()) return
    console.warn('[call] flip', (reason as Partial<Error> | null)?.name, (reason as Partial<Error> | null)?.message)
    let words = 'تغییر دوربین ممکن نشد'
    try {
      await take(open({ facingMode: facing }), facing)
    } catch {
      words = 'دوربین آزاد نشد — تماس بدون تصویر ادامه دارد'
    }
    if (!over()) steps.callFlash(words)
  }
  if (over()) return
  Call.camBusy = false
  steps.updateCamBtn()
  if (!camOn()) sendCallState(steps.maybeVoiceAgain())
}

join({ flipCamera })
