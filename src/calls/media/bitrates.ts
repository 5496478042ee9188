// How much of our picture and voice each link gets: by its tier, by the number of people, and across the border.
import { Call, camOn, join, type CallPeer } from '../call'

declare module '../call' {
  interface CallPeer {
    /** The picture rests: even the smallest is too much for this link. */
    resting?: boolean
  }
}

/** By tier: bit/s of the picture at most (0 for no limit), what its size is divided by, its frames a second, bit/s of the voice (0 for its own). */
const CALL_TIERS = [
  { v: 0, scale: 1, fps: 30, a: 0 },
  { v: 700_000, scale: 1.5, fps: 24, a: 32_000 },
  { v: 300_000, scale: 2, fps: 15, a: 24_000 },
  { v: 120_000, scale: 3, fps: 10, a: 16_000 },
] as const

/** More shows no better picture on a phone, and drowns a link that turns bad. */
const PAIR_CAP = 800_000

/** What the call itself lets out to one person, in bit/s; 0 while no picture is sent. */
export function pictureCap(): number {
  if (!camOn()) return 0
  const others = Call.peers.size
  if (others > 1) return others > 2 ? 250_000 : 400_000
  return Math.min(PAIR_CAP, Call.intlKbps * 1000 || Infinity)
}

/** An encoding as browsers know it, with the packets of the voice that grow on a narrow link. */
type Encoding = RTCRtpEncodingParameters & { adaptivePtime?: boolean }

async function tune(
  sender: RTCRtpSender | null,
  change: (encoding: Encoding, parameters: RTCRtpSendParameters) => void,
): Promise<void> {
  const parameters = sender?.track && sender.getParameters()
  const encoding = parameters && parameters.encodings?.[0]
  // Before the link is negotiated there is no encoding to limit.
  if (!encoding) return
  change(encoding, parameters)
  await sender!.setParameters(parameters).catch(() => {
    /* its link is closed, or this browser has no such limits */
  })
}

async function hold({ tier, resting, vsender, asender }: CallPeer): Promise<void> {
  const { v, scale, fps, a } = CALL_TIERS[tier]!
  await tune(vsender, (encoding, parameters) => {
    Object.assign(encoding, {
      active: !resting,
      maxBitrate: Math.min(pictureCap() || PAIR_CAP, v || Infinity),
      scaleResolutionDownBy: scale,
      maxFramerate: fps,
    })
    // Moving lips help more than sharp edges.
    parameters.degradationPreference = 'maintain-framerate'
  })
  await tune(asender, encoding => {
    encoding.adaptivePtime = true
    if (a) encoding.maxBitrate = a
    else delete encoding.maxBitrate
  })
}

/** One after the other: a browser refuses limits that were read before others were set. */
let applied: Promise<void> = Promise.resolve()

function applyBitrates(): void {
  applied = applied.then(async () => {
    await Promise.all([...Call.peers.values()].map(hold))
  })
}

function setIntlCap(intl: boolean, vkbps?: number): void {
  const limit = Math.floor(Number(vkbps)) || 0
  Call.intlKbps = intl && limit > 0 ? Math.min(4000, Math.max(50, limit)) : 0
  if (Call.t0) applyBitrates()
}

join({ applyBitrates, setIntlCap })
