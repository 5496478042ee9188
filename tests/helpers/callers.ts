// People who call each other, with microphones and cameras that really send.
import { expect, type Browser, type Page } from '@playwright/test'
import type { App } from '../../src/core/app'
import type { S } from '../../src/core/state'
import { chatOf, reader } from './people'
import type { OwnServer } from './server'

declare const vesk: { app: App; S: typeof S }
/** What the page has opened for its calls, and told the server. */
declare const opened: { links: RTCPeerConnection[]; tracks: MediaStreamTrack[]; said: string[] }

export interface Someone {
  page: Page
  id: number
}

/**
 * Signs somebody up and then wraps what a call uses, so that tests can count it later. The
 * wrappers belong to the document that is loaded now: a reload would drop them, and `opened` with
 * them.
 */
export async function caller(
  browser: Browser,
  server: OwnServer,
  permissions = ['microphone', 'camera', 'notifications'],
): Promise<Someone> {
  const one = await reader(browser, server, { permissions })
  await one.page.evaluate(() => {
    const links: RTCPeerConnection[] = []
    const tracks: MediaStreamTrack[] = []
    const said: string[] = []
    Object.assign(window, {
      opened: { links, tracks, said },
      RTCPeerConnection: class extends RTCPeerConnection {
        /**
         * The class extends the browser's own, because the global name is replaced only after the
         * class has been evaluated. So links work as usual and enter the list as they are made.
         */
        constructor(...how: ConstructorParameters<typeof RTCPeerConnection>) {
          super(...how)
          links.push(this)
        }
      },
    })
    const devices = navigator.mediaDevices
    // Bound, because the browser refuses this method when it is called without its object.
    const open = devices.getUserMedia.bind(devices)
    devices.getUserMedia = async what => {
      const stream = await open(what)
      tracks.push(...stream.getTracks())
      return stream
    }
    // `reader` has waited for a connected socket, hence the `!`. The names of events are kept, not
    // their contents.
    vesk.S.socket!.onAnyOutgoing((event: string) => said.push(event))
  })
  return one
}

/** Two who share a chat; the first has it open. */
export async function two(browser: Browser, server: OwnServer): Promise<[Someone, Someone]> {
  const pair = await Promise.all([caller(browser, server), caller(browser, server)])
  const chat = await chatOf(pair[0], pair[1])
  await pair[0].page.locator(`[data-chat="${chat}"]`).click()
  return pair
}

/** What has come in over all links of somebody. */
export interface Received {
  bytes: number
  packets: number
  samples: number
  invented: number
  /**
   * Seconds, summed over the samples in `emitted`: 4800 samples held for 0.05 s each give 240, and
   * 240 / 4800 is the mean again.
   */
  delay: number
  emitted: number
  frames: number
}

export const received = ({ page }: Someone, kind: 'audio' | 'video' = 'audio'): Promise<Received> =>
  page.evaluate(async kind => {
    const sum: Received = { bytes: 0, packets: 0, samples: 0, invented: 0, delay: 0, emitted: 0, frames: 0 }
    type Entry = Partial<RTCInboundRtpStreamStats & { silentConcealedSamples: number }>
    for (const link of opened.links) {
      for (const entry of (await link.getStats()).values() as Iterable<Entry>) {
        if (entry.type !== 'inbound-rtp' || entry.kind !== kind) continue
        sum.bytes += entry.bytesReceived ?? 0
        sum.packets += entry.packetsReceived ?? 0
        sum.samples += entry.totalSamplesReceived ?? 0
        // Gaps filled with silence are left out: 960 concealed samples, 480 of them silent, add
        // 480.
        sum.invented += (entry.concealedSamples ?? 0) - (entry.silentConcealedSamples ?? 0)
        sum.delay += entry.jitterBufferDelay ?? 0
        sum.emitted += entry.jitterBufferEmittedCount ?? 0
        sum.frames += entry.framesDecoded ?? 0
      }
    }
    return sum
  }, kind)

/** Sound or pictures come in. */
export async function flows(one: Someone, kind?: 'audio' | 'video'): Promise<void> {
  // The totals are cumulative, so a stream that has stopped would still show its old bytes. From
  // 12000 the poll needs at least 12501.
  const { bytes } = await received(one, kind)
  await expect.poll(async () => (await received(one, kind)).bytes).toBeGreaterThan(bytes + 500)
}

/**
 * A track that is merely disabled still counts, since it stays live until it is stopped or its
 * source ends.
 */
export const stillOpen = ({ page }: Someone): Promise<number> =>
  page.evaluate(() => opened.tracks.filter(track => track.readyState === 'live').length)
export const button = ({ page }: Someone, name: string): ReturnType<Page['locator']> =>
  page.locator('#callUI').getByRole('button', { name, exact: true })
export const timer = ({ page }: Someone): ReturnType<Page['locator']> => page.locator('#callTimer')

/**
 * Each of them has to show a time in Persian digits, such as ۰:۰۵; other text in the timer doesn't
 * match.
 */
export async function connected(...people: Someone[]): Promise<void> {
  await Promise.all(people.map(one => expect(timer(one)).toHaveText(/^[۰-۹]+:[۰-۹]{2}$/)))
}
