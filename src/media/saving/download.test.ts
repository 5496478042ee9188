import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { downloadWithProgress } from './download'

beforeEach(() => { vi.useFakeTimers() })
afterEach(() => { vi.useRealTimers() })

/** A file whose pieces come this far apart; it stops before the last ones. */
function link(pieces: number, everyMs: number, stopsAfter = pieces): void {
  vi.stubGlobal('fetch', async (_: string, { signal }: { signal: AbortSignal }) => {
    let sent = 0
    return new Response(new ReadableStream({
      start: stream => signal.addEventListener('abort', () => stream.error(new DOMException('', 'AbortError'))),
      pull: async stream => {
        if (sent === stopsAfter) return sent === pieces ? stream.close() : new Promise(() => { /* nothing comes any more */ })
        await new Promise(resolve => { setTimeout(resolve, everyMs) })
        sent++
        stream.enqueue(new Uint8Array([7]))
      },
    }, { highWaterMark: 0 }))
  })
}

test('a slow file may take minutes; a link that fell silent is given up in words for people', async () => {
  link(10, 15_000)
  const slow = downloadWithProgress('/uploads/a')
  await vi.advanceTimersByTimeAsync(160_000)
  expect((await slow).size).toBe(10)

  link(10, 100, 3)
  const broken = downloadWithProgress('/uploads/a').catch((failure: Error) => failure.message)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await broken).toBe('اتصال قطع شد — دوباره امتحان کن')
})
