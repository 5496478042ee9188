import { afterEach, expect, test, vi } from 'vitest'
import { LAST_LINE } from './foreign-page'
import { fetchWhole } from './whole-file'
import { pause } from './pause'

const FILE = '/assets/room-1.js'
const whole = (): Response => new Response(`room()${LAST_LINE}`)
/** As a line that has swallowed the question: it ends only when it is given up. */
const silence = (_address: string, { signal }: RequestInit): Promise<Response> =>
  new Promise((_, fail) => {
    signal!.addEventListener('abort', () => fail(new DOMException('given up', 'AbortError')))
  })

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test.each([
  ['is swallowed', silence],
  ['breaks off', async () => new Response(new ReadableStream({ pull: body => body.error(new TypeError('cut')) }))],
  ['is cut short unnoticed', async () => new Response('room(')],
  ['is empty', async () => new Response('')],
  ['comes from a filter', async () => new Response(LAST_LINE, { headers: { 'Content-Type': 'text/html' } })],
  ['fails at a gateway', async () => new Response(LAST_LINE, { status: 502 })],
])(
  'a file that %s is asked for once more, past what the browser has kept; twice is a failure',
  async (_how, mishap) => {
    vi.useFakeTimers()
    const asked = vi.fn<(address: string, how: RequestInit) => Promise<Response>>(mishap)
    vi.stubGlobal('fetch', asked)
    const failed = expect(fetchWhole(FILE)).rejects.toThrow()
    await vi.advanceTimersByTimeAsync(50_000)
    await failed
    asked.mockClear()
    asked.mockImplementationOnce(mishap).mockImplementation(async () => whole())
    const file = fetchWhole(FILE)
    await vi.advanceTimersByTimeAsync(12_000)
    expect(await (await file).text()).toContain('room()')
    expect(asked.mock.calls.map(([, { cache }]) => cache)).toEqual([undefined, 'reload'])
  },
)

test('a file that keeps coming may take its time, and so may one that waits for it', async () => {
  vi.useFakeTimers()
  const bytes = new TextEncoder().encode(`${' '.repeat(30)}${LAST_LINE}`)
  let at = 0
  const slowly = new ReadableStream<Uint8Array>({
    async pull(body) {
      await pause(2000)
      body.enqueue(bytes.slice(at, ++at))
      if (at === bytes.length) body.close()
    },
  })
  const asked = vi.fn<(address: string, how: RequestInit) => Promise<Response>>(async () => new Response(slowly))
  asked.mockImplementationOnce(silence)
  vi.stubGlobal('fetch', asked)
  const waits = fetchWhole('/assets/second.js').catch(() => 'given up')
  const comes = fetchWhole(FILE)
  await vi.advanceTimersByTimeAsync(2000 * bytes.length)
  expect((await comes).status).toBe(200)
  expect(asked).toHaveBeenCalledTimes(2)
  await vi.advanceTimersByTimeAsync(12_000)
  expect(asked).toHaveBeenCalledTimes(3)
  void waits
})

test('a line that answers half a minute late brings the file all the same', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', (address: string, how: RequestInit) =>
    Promise.race([
      silence(address, how),
      new Promise<Response>(resolve => {
        setTimeout(() => resolve(whole()), 30_000)
      }),
    ]),
  )
  const file = fetchWhole(FILE)
  await vi.advanceTimersByTimeAsync(45_000)
  expect((await file).status).toBe(200)
})

test('what nobody waits for any more isn’t asked for', async () => {
  const asked = vi.fn<typeof silence>(silence)
  vi.stubGlobal('fetch', asked)
  const stop = new AbortController()
  const file = expect(fetchWhole(FILE, { signal: stop.signal })).rejects.toThrow()
  stop.abort()
  await file
  await expect(fetchWhole(FILE, { signal: stop.signal })).rejects.toThrow()
  expect(asked).toHaveBeenCalledTimes(1)
})
