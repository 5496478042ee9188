import { callsMissing } from './dialling'
import { stopStream } from './stop-stream'
import { forgetRings } from './unheard'
import { closeNotices } from '../../core/frame/system-notice'
import { Sound } from '../../core/sound/sound'
import { S } from '../../core/state'
import { toast } from '../../core/ui/toast'
import { Call, join, sendCallState, steps } from '../call'

/** The microphone opens inside the tap: elsewhere phones refuse it. */
async function acceptCall(): Promise<void> {
  if (Call.status !== 'incoming') return
  if (callsMissing()) {
    steps.declineCall()
    return toast('مرورگر شما از تماس پشتیبانی نمی‌کند')
  }
  Sound.stopAllLoops()
  steps.renderCallUI('connecting')
  const { gen, peer, peerInfo, invite } = Call
  void closeNotices(({ from_id }) => from_id === peer)
  const over = (): boolean => Call.gen !== gen
  const ice = steps.refreshIce()
  let media
  try {
    media = await steps.getLocalMedia(Call.video, {})
  } catch (reason) {
    if (over()) return
    // Without a microphone the call goes on ringing: whoever wanted to answer has not refused.
    steps.renderCallUI('incoming')
    return steps.callMediaAlert(reason)
  }
  await ice
  if (over()) return stopStream(media.stream)
  steps.useLocalMedia(media)
  if (media.camLost) steps.callFlash('دوربین در دسترس نیست — بدونِ تصویرِ خودت وصل می‌شوی')
  // In a group the newcomer offers to each member, once the server has told who they are.
  if (!invite?.group) steps.ensurePc(steps.callPeer(peerInfo!, { modern: !!invite?.gcall }))
  if (steps.routeChoice()) steps.renderCallUI('connecting')
  steps.syncNativeCall()
  steps.askBluetooth()
  steps.armConnectTimer()
  sendAnswer()
  if (media.camLost) sendCallState()
}

/** Accepts the call. It may be sent again, as after a connection that was lost before the server had it. */
export function sendAnswer(): void {
  forgetRings(Call.peer!)
  Call.sid = S.socket?.id ?? null
  S.socket?.emit('call:accept', { to: Call.peer, room: Call.room })
}

join({ acceptCall })
