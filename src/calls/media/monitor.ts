// Looks at every link twice a second: does anything arrive, does a picture move, how good is it?
import { pictureCap } from './bitrates'
import { watchLinks, watchSilence } from './link-state'
import { linkQuality, linkTier, readLink, stepTier, type Reading } from './quality'
import { $ } from '../../core/dom'
import { Call, inCall, join, steps, type CallPeer } from '../call'

declare module '../call' {
  interface CallPeer {
    /** Frames that have come, and when the last one did. */
    frames?: number
    framesAt?: number
    /** Readings in a row on which the smallest picture was too much, or that were calm again while it rests. */
    slow?: number
    calm?: number
    rests?: number
  }
}

const EVERY_MS = 500
/** A picture on which nothing moves for so long is gone; the browser would show its last frame for ever. */
const STILL_MS = 2000
const SLOW_TRIP = 0.6
const REST_SECONDS = [10, 30, 60, 120]
const BARS = ['', 'کیفیت اتصال: ضعیف', 'کیفیت اتصال: متوسط', 'کیفیت اتصال: خوب']

function watchPicture(peer: CallPeer, frames: number): void {
  const now = performance.now()
  if (frames !== (peer.frames ?? 0)) Object.assign(peer, { frames, framesAt: now })
  const picture = !!peer.framesAt && now - peer.framesAt < STILL_MS
  if (picture === peer.picture) return
  peer.picture = picture
  steps.updateTile(peer)
  steps.renderPip()
}

/** On a link that can't even carry the smallest picture the voice has it alone, and each try costs it some words. True when that changed. */
function restPicture(peer: CallPeer, { trip = 0 }: Reading): boolean {
  if (!peer.resting) {
    if (!peer.tier) peer.rests = 0
    peer.slow = peer.tier === 3 && trip > SLOW_TRIP ? (peer.slow ?? 0) + 1 : 0
    if (peer.slow < 5 || !pictureCap()) return false
    Object.assign(peer, { resting: true, slow: 0, calm: 0, rests: (peer.rests ?? 0) + 1 })
    return true
  }
  peer.calm = trip > SLOW_TRIP ? 0 : (peer.calm ?? 0) + 1
  if (peer.calm < (REST_SECONDS[peer.rests! - 1] ?? REST_SECONDS.at(-1)!)) return false
  peer.resting = false
  return true
}

function showBars(bars: number): void {
  const signal = $('#callSignal')
  if (!signal) return
  signal.setAttribute('aria-label', BARS[bars]!)
  ;[...signal.children].forEach((bar, place) => bar.classList.toggle('lit', place < bars))
}

function tellOfQuality(worst: number): void {
  if (Call.video && worst >= 2 && !Call.lowNoted) {
    Call.lowNoted = true
    steps.callFlash('اینترنت ضعیف است — کیفیتِ تصویر خودکار پایین آمد')
  } else if (!worst && Call.lowNoted) {
    Call.lowNoted = false
    steps.callFlash('کیفیتِ تصویر برگشت')
  }
}

/** The whole look, every second one. */
function judge(peers: [CallPeer, Reading][]): void {
  let moved = false
  const bars = peers.map(([peer, reading]) => {
    const cap = performance.now() < (peer.voiceUntil ?? 0) ? 0 : pictureCap()
    // A picture that rests tries again as the smallest.
    if (!peer.resting && stepTier(peer, linkTier(reading, cap))) moved = true
    if (restPicture(peer, reading)) moved = true
    return linkQuality(peer, reading)
  })
  showBars(Math.min(...(bars.length ? bars : [1])))
  steps.reportUsage()
  if (!moved) return
  steps.applyBitrates()
  tellOfQuality(Math.max(...peers.map(([{ tier }]) => tier)))
}

async function look(whole: boolean): Promise<void> {
  watchLinks()
  steps.watchOwnMedia()
  const read: [CallPeer, Reading][] = []
  for (const peer of [...Call.peers.values()]) {
    const stats = await peer.pc?.getStats().catch(() => undefined)
    if (!stats || !Call.peers.has(peer.id)) continue
    const reading = readLink(stats)
    watchSilence(peer, reading.received)
    watchPicture(peer, reading.frames)
    if (!whole || peer.pc!.connectionState !== 'connected') continue
    steps.linkUsage(peer, stats)
    read.push([peer, reading])
  }
  if (whole && inCall()) judge(read)
}

function startStatsMonitor(): void {
  stopStatsMonitor()
  let turn = 0
  let looking = false
  Call.statsTimer = setInterval(() => {
    if (looking) return
    looking = true
    void look(!(++turn % 2)).finally(() => {
      looking = false
    })
  }, EVERY_MS)
}

function stopStatsMonitor(): void {
  if (Call.statsTimer) clearInterval(Call.statsTimer)
  Call.statsTimer = null
}

join({ startStatsMonitor, stopStatsMonitor })
