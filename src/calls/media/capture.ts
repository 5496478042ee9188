// Our microphone and camera, opened for a call.
import { audioRoutes, openRoute, preferredRoute } from './routes'
import { $ } from '../../core/dom'
import { stopStream } from '../life/stop-stream'
import { Call, join, steps } from '../call'
import type { Captured } from './steps'

const frontCamera = { facingMode: 'user' }

async function getLocalMedia(video: boolean, { voiceWithoutCam = false } = {}): Promise<Captured> {
  const open = (camera: boolean): Promise<MediaStream> =>
    navigator.mediaDevices.getUserMedia({ audio: true, ...(camera && { video: frontCamera }) })
  let stream: MediaStream
  let camLost: unknown = null
  try {
    stream = await open(video)
  } catch (reason) {
    if (!video) throw reason
    stream = await open(false)
    camLost = reason
  }
  // Inputs have names only once a microphone is allowed.
  const routes = await audioRoutes()
  if (!routes) return { stream, camLost, routes, route: '' }
  const byItself = preferredRoute(routes, true)
  const wanted = preferredRoute(routes, video && !(camLost && voiceWithoutCam))
  let route = wanted
  if (wanted !== byItself) {
    try {
      if (!(await openRoute(stream, routes.get(wanted)!)).ok) route = byItself
    } catch (reason) {
      stopStream(stream)
      throw reason
    }
  }
  return { stream, camLost, routes, route }
}

function useLocalMedia({ stream, routes, route }: Captured): void {
  Object.assign(Call, {
    local: stream,
    facing: 'user',
    routes,
    route,
    ...(routes && { speakerOn: route === 'speaker' }),
  })
  showSelf()
}

/** Our own picture; only the front camera's is a mirror. */
export function showSelf(): void {
  const view = $<HTMLVideoElement>('#localMedia')
  if (view && Call.local) {
    // The stream holds the microphone, too.
    view.muted = true
    if (view.srcObject !== Call.local) view.srcObject = Call.local
    view.classList.toggle('rear', Call.facing !== 'user')
    view.play().catch(() => {
      /* it plays once it is seen */
    })
  }
  steps.updateCamBtn()
}

const WHY: Record<string, string> = {
  NotAllowedError: '🎙 دسترسی به میکروفون/دوربین رد شده — از تنظیماتِ مرورگر/گوشی اجازه بده و دوباره امتحان کن',
  NotFoundError: 'میکروفون/دوربینی پیدا نشد',
  NotReadableError: 'میکروفون/دوربین توسط برنامهٔ دیگری در حال استفاده است',
}

function mediaError(reason: unknown): string {
  if (!isSecureContext) return 'تماس فقط روی نسخهٔ امن (HTTPS) کار می‌کند — با آدرسِ درست باز کن'
  return WHY[(reason as Partial<Error> | null)?.name ?? ''] ?? 'دسترسی به میکروفون/دوربین ممکن نشد'
}

join({ getLocalMedia, useLocalMedia, mediaError })
