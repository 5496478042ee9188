// Where a call's sound goes on Android: there the sound follows the microphone, and each way is an input with a name.
import { toast } from '../../core/ui/toast'
import { stopStream } from '../life/stop-stream'
import { bridge, Call, join, steps } from '../call'

type Routes = Map<string, string>

const ROUTE_NAMES: Record<string, RegExp> = {
  speaker: /^speakerphone$/i,
  earpiece: /^headset earpiece$/i,
  wired: /^wired headset$/i,
  usb: /^usb audio$/i,
  bt: /^bluetooth headset$/i,
}
const HEADSETS = ['wired', 'usb', 'bt']
/** So long people need to answer the question about Bluetooth. */
const ASKED_MS = 6000

/** Each way with its input; null where inputs aren't ways. */
export async function audioRoutes(): Promise<Routes | null> {
  const routes: Routes = new Map()
  for (const { kind, deviceId, label } of await navigator.mediaDevices.enumerateDevices().catch(() => [])) {
    const key =
      kind === 'audioinput' && deviceId && Object.keys(ROUTE_NAMES).find(name => ROUTE_NAMES[name]!.test(label.trim()))
    if (key && !routes.has(key)) routes.set(key, deviceId)
  }
  return routes.has('speaker') ? routes : null
}

/** Headsets come first. With `loud` it is what Android takes by itself. */
export function preferredRoute(routes: Routes, loud: boolean): string {
  return HEADSETS.find(key => routes.has(key)) ?? (!loud && routes.has('earpiece') ? 'earpiece' : 'speaker')
}

/** Moves the stream's microphone to an input; `ok` is false when it had to be the default one. Fails when there is none at all. */
export async function openRoute(
  stream: MediaStream,
  deviceId: string,
): Promise<{ track: MediaStreamTrack; ok: boolean }> {
  // Older phones have one microphone for one app: it is released first. It keeps its place: a link that is built meanwhile needs one for the voice.
  for (const old of stream.getAudioTracks()) old.stop()
  let opened: MediaStream
  let ok = true
  try {
    opened = await navigator.mediaDevices.getUserMedia({ audio: { deviceId: { exact: deviceId } } })
  } catch {
    ok = false
    opened = await navigator.mediaDevices.getUserMedia({ audio: true })
  }
  const track = opened.getAudioTracks()[0]!
  // All earlier microphones are replaced, also one that was opened at the same moment: muting would reach only one of the two.
  const before = stream.getAudioTracks()
  track.enabled = before.length ? before.every(({ enabled }) => enabled) : !Call.muted
  for (const other of before) {
    stream.removeTrack(other)
    other.stop()
  }
  stream.addTrack(track)
  return { track, ok }
}

async function switchRoute(kind?: string): Promise<void> {
  const { local, gen } = Call
  const over = (): boolean => Call.local !== local || Call.gen !== gen
  if (!local || Call.routing) return
  Call.routing = true
  try {
    const routes = (await audioRoutes()) ?? Call.routes
    if (!routes || over()) return
    const wanted = kind ?? (Call.route === 'speaker' ? preferredRoute(routes, false) : 'speaker')
    const input = routes.get(wanted)
    if (!input) return
    const { track, ok } = await openRoute(local, input)
    if (over()) return stopStream(local)
    for (const { asender } of Call.peers.values())
      void asender?.replaceTrack(track).catch(() => {
        /* its link is closed */
      })
    const route = ok ? wanted : preferredRoute(routes, true)
    Object.assign(Call, { routes, route, speakerOn: route === 'speaker' })
    if (!ok) toast('تغییر خروجی صدا ممکن نشد')
    steps.setCallNote('')
  } catch {
    if (over()) return
    steps.setCallNote(
      'میکروفون قطع شد — برای وصلِ دوباره اینجا را بزن',
      () => void switchRoute(Call.routes ? preferredRoute(Call.routes, Call.video) : 'speaker'),
    )
  } finally {
    // If another call has begun meanwhile, its state isn't touched.
    if (!over()) {
      Call.routing = false
      steps.updateSpeakerBtn()
      steps.updateMuteBtn()
      steps.syncNativeCall()
    }
  }
}

/** Follows a headset that was plugged in, and leaves one that is gone. */
async function refreshRoutes(): Promise<void> {
  const { local, routes: before, gen } = Call
  if (!local || !before || Call.routing) return
  const routes = await audioRoutes()
  if (!routes || Call.gen !== gen || Call.routing) return
  const fresh = HEADSETS.find(key => routes.has(key) && !before.has(key))
  const wanted = fresh ?? (routes.has(Call.route) ? Call.route : preferredRoute(routes, Call.video))
  Call.routes = routes
  if (wanted !== Call.route) await switchRoute(wanted)
  else steps.updateSpeakerBtn()
}

function routeForVideo(): void {
  if (!Call.routes || Call.route !== 'earpiece') return
  Call.autoSpk = true
  void switchRoute('speaker')
}

function askBluetooth(): void {
  if (!Call.routes || Call.routes.has('bt')) return
  if (bridge('callBluetooth')) setTimeout(() => void refreshRoutes(), ASKED_MS)
}

navigator.mediaDevices?.addEventListener?.('devicechange', () => void refreshRoutes())

join({ switchRoute, routeForVideo, askBluetooth, routeChoice: () => (Call.routes?.size ?? 0) > 1 })
