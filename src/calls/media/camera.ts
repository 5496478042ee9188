// Our camera, opened and closed while the call runs. Its slot on each link stays when it is closed.
import { showSelf } from './capture'
import { sendTrack } from './links'
import { restartTier } from './quality'
import { peerCamOn } from './others-camera'
import { S } from '../../core/state'
import { toast } from '../../core/ui/toast'
import { stopStream } from '../life/stop-stream'
import { Call, join, sendCallState, steps } from '../call'

async function addCameraTrack(): Promise<void> {
  const { local, gen } = Call
  const opened = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'user' } })
  if (!local || Call.local !== local || Call.gen !== gen) {
    stopStream(opened)
    throw Object.assign(new Error('The call is over.'), { name: 'CallGone' })
  }
  await useCamera(opened.getVideoTracks()[0]!, 'user')
}

/** Our picture comes from this camera now, on every link. `asked` is its side where it doesn't tell. */
export async function useCamera(track: MediaStreamTrack, asked: typeof Call.facing): Promise<void> {
  const local = Call.local!
  const side = track.getSettings().facingMode
  for (const old of local.getVideoTracks()) {
    local.removeTrack(old)
    old.stop()
  }
  local.addTrack(track)
  Call.facing = side === 'environment' || side === 'user' ? side : asked
  for (const peer of Call.peers.values()) {
    if (!peer.pc) continue
    // The encoder starts from what a voice call needed, and would stay small for long.
    restartTier(peer)
    try {
      if (!peer.vsender) throw new Error('no slot yet')
      await peer.vsender.replaceTrack(track)
    } catch {
      sendTrack(peer, track)
      steps.renegotiate(peer)
    }
  }
  showSelf()
  steps.applyBitrates()
  steps.syncNativeCall()
}

async function upgradeToVideo(): Promise<void> {
  const { local, gen } = Call
  const over = (): boolean => Call.local !== local || Call.gen !== gen
  if (Call.video || !local || Call.camBusy) return
  if (!Call.t0) return toast('بعد از وصل شدن تماس می‌توانی تصویری‌اش کنی')
  Object.assign(Call, { camBusy: true, video: true })
  steps.renderCallUI('connected')
  try {
    await addCameraTrack()
    steps.routeForVideo()
    for (const { id } of Call.peers.values()) S.socket?.emit('call:signal', { to: id, data: { videoUpgrade: true } })
    sendCallState()
  } catch (reason) {
    if (over()) return
    Call.video = [...Call.peers.values()].some(peerCamOn)
    steps.renderCallUI('connected')
    steps.callFlash(camError(reason))
  } finally {
    if (!over()) {
      Call.camBusy = false
      steps.updateCamBtn()
      steps.syncNativeCall()
    }
  }
}

/** Its slot on each link stays, and carries nothing. */
export async function stopCamera(track: MediaStreamTrack): Promise<void> {
  Call.local!.removeTrack(track)
  track.stop()
  await Promise.all(
    [...Call.peers.values()].map(async ({ vsender }) =>
      vsender?.replaceTrack(null).catch(() => {
        /* its link is closed */
      }),
    ),
  )
}

async function camOffNow(): Promise<void> {
  const { local, gen } = Call
  const track = local?.getVideoTracks()[0]
  if (!local || !track) return
  Call.camBusy = true
  if (Call.swapped) steps.swapSelfView()
  await stopCamera(track)
  if (Call.local !== local || Call.gen !== gen) return
  Call.camBusy = false
  const voiceAgain = steps.maybeVoiceAgain()
  if (!voiceAgain) {
    steps.updateCamBtn()
    steps.renderPip()
    steps.syncNativeCall()
  }
  sendCallState(voiceAgain)
}

const WHY: Record<string, string> = {
  NotAllowedError: 'دسترسی به دوربین بسته است — از تنظیماتِ گوشی اجازه بده',
  SecurityError: 'دسترسی به دوربین بسته است — از تنظیماتِ گوشی اجازه بده',
  NotReadableError: 'دوربین دستِ برنامهٔ دیگری است',
}
function camError(reason: unknown): string {
  return WHY[(reason as Partial<Error> | null)?.name ?? ''] ?? 'دوربین باز نشد'
}

join({ addCameraTrack, upgradeToVideo, camOffNow, camError })
