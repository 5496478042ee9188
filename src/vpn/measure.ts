// Finds a service's fastest servers for the shell's older engine, which leaves that to the page.
import type { Opening } from '../core/opening'
import { shell, shellOffers } from '../core/shell'
import { xray } from './late-xray'

export interface PingResult {
  success?: boolean
  delay?: number
  error?: string
}

export interface RankedLink {
  link: string
  /** The server's name in its own slice. */
  tag: string
  /** Its place in the whole list. */
  at: number
  /** Milliseconds. */
  delay: number
  error?: string
}

/** Milliseconds of reading links that no frame misses. */
const READING = 8
/** The shell measures this many at once; asked for more it measures none. */
const SLICE = 5
const SLICE_SECONDS = 5

/** The links that this engine can run. Reading hundreds at once would hold a cheap phone's page, so it goes on after the next frame. */
export async function usableLinks(links: readonly string[]): Promise<string[]> {
  const { usable } = await xray.load()
  const kept: string[] = []
  let pause = performance.now() + READING
  for (const link of links) {
    if (performance.now() > pause) {
      await nextFrame()
      pause = performance.now() + READING
    }
    if (usable(link)) kept.push(link)
  }
  return kept
}

/**
 * The links that the core takes. One with a cipher or a transport that it doesn't know spoils the whole configuration,
 * so after a refusal each half is tried, down to the single link.
 */
export async function acceptedLinks(links: string[], attempt: Opening): Promise<string[]> {
  const { build } = await xray.load()
  const sift = async (some: string[]): Promise<string[]> => {
    // Each test holds the page.
    await nextFrame()
    if (attempt.over) return []
    if (!shell('vpnTest', JSON.stringify(build(some, { iranDirect: false })))) return some
    const middle = some.length >> 1
    return middle ? [...(await sift(some.slice(0, middle))), ...(await sift(some.slice(middle)))] : []
  }
  return sift(links)
}

/** Fastest first; null when nothing could be measured, which says nothing about the servers. An attempt that is over measures no further. */
export async function measure(
  links: readonly string[],
  onProgress?: (measured: number, all: number) => void,
  attempt?: Opening,
): Promise<RankedLink[] | null> {
  if (!shell('vpnSupported') || !shellOffers('vpnPing')) return null
  const slices = vpnChunks(links)
  const answers: (PingResult[] | undefined)[] = []
  let measured = 0
  for (const slice of slices) {
    // The shell holds the page for seconds, so the screen shows the progress first.
    await nextFrame()
    if (attempt?.over) break
    answers.push(await ping(slice))
    measured += slice.length
    try {
      onProgress?.(measured, links.length)
    } catch (reason) {
      console.warn('[vpn] progress', reason)
    }
  }
  return vpnMergePings(slices, answers)
}

async function ping(slice: readonly string[]): Promise<PingResult[] | undefined> {
  try {
    const probe = (await xray.load()).build(slice, { probe: true })
    const tags = probe.outbounds.map(({ tag }) => tag).filter(tag => tag.startsWith('proxy'))
    // An answer belongs to its link by its place alone.
    if (tags.length !== slice.length) return undefined
    const answer = JSON.parse(
      shell('vpnPing', JSON.stringify(probe), tags.join(','), SLICE_SECONDS) || '{}',
    ) as PingAnswer
    return [answer.data?.results, answer.results].find(Array.isArray)
  } catch (reason) {
    console.warn('[vpn] measuring', reason)
    return undefined
  }
}

interface PingAnswer {
  results?: PingResult[]
  data?: { results?: PingResult[] }
}

export function vpnChunks<T>(list: readonly T[], n = SLICE): T[][] {
  const size = Math.max(1, Math.trunc(n || SLICE))
  const slices: T[][] = []
  for (let at = 0; Array.isArray(list) && at < list.length; at += size) slices.push(list.slice(at, at + size))
  return slices
}

/** One ranking from each slice and its answers; a slice without an answer for every link is left out. */
function vpnMergePings(
  chunks: readonly string[][],
  perChunk: readonly (readonly PingResult[] | undefined)[],
): RankedLink[] | null {
  let start = 0
  let anyMeasured = false
  const ranked: RankedLink[] = []
  chunks.forEach((slice, which) => {
    const results = perChunk[which]
    if (results?.length === slice.length) {
      anyMeasured = true
      slice.forEach((link, place) => {
        const { success, delay, error } = results[place]!
        ranked.push({
          link,
          tag: `proxy${place || ''}`,
          at: start + place,
          delay: success ? parseFloat(String(delay)) : -1,
          error,
        })
      })
    }
    start += slice.length
  })
  return anyMeasured ? ranked.filter(({ delay }) => delay >= 0).sort((one, other) => one.delay - other.delay) : null
}

/** After the next painted frame; a hidden page paints none, so not for long. */
export function nextFrame(): Promise<void> {
  return new Promise(resolve => {
    requestAnimationFrame(() => setTimeout(resolve))
    setTimeout(resolve, 60)
  })
}
