/*
 * Runs the measuring code against a fake shell placed on the global object, which answers each
 * ping with the next prepared text. The tests cover the ranking, the difference between an empty
 * list and null, the slicing and the pauses while reading links.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { measure, usableLinks, vpnChunks, type PingResult } from './measure'

/**
 * The host's number is the link's index, and twelve links make slices of 5, 5 and 2.
 */
const links = Array.from({ length: 12 }, (_, at) => `trojan://p@s${at}.example.com`)
const page = globalThis as { VeskApp?: object }
/**
 * -1 stands for a failed server; anything else passes as a delay, even null, which parses to NaN
 * and drops out of the ranking.
 */
const answers = (...delays: unknown[]): string =>
  JSON.stringify({
    results: delays.map(delay => (delay === -1 ? { success: false, error: 'timeout' } : { success: true, delay })),
  })

/** The shell answers slice after slice. */
function shellAnswers(...given: string[]): ReturnType<typeof vi.fn> {
  // The running call is already recorded in mock.calls, hence the minus one.
  const vpnPing = vi.fn((_config: string, _tags: string, _seconds: number) => given[vpnPing.mock.calls.length - 1])
  page.VeskApp = { vpnSupported: () => true, vpnPing }
  return vpnPing
}

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  // The global would otherwise carry over into the next test.
  delete page.VeskApp
})

it('ranks what answered, five at a time, the earlier link first among equals', async () => {
  // The second slice has four answers for five links, so it is dropped whole despite its low
  // delays; the third still counts its places from 10.
  const vpnPing = shellAnswers(
    answers(90, 40, -1, 40, null),
    answers(70, 1, 2, 3),
    JSON.stringify({ data: JSON.parse(answers(40, 5)) as { results: PingResult[] } }),
  )
  // A throwing callback must not stop the measuring.
  const progress = vi.fn(() => {
    throw new Error('a screen that has gone')
  })
  const ranking = await measure(links, progress)
  expect(ranking!.map(({ at, tag, delay }) => [at, tag, delay])).toEqual([
    [11, 'proxy1', 5],
    [1, 'proxy1', 40],
    [3, 'proxy3', 40],
    [10, 'proxy', 40],
    [0, 'proxy', 90],
  ])
  expect(ranking![0]!.link).toBe(links[11])
  expect(progress.mock.calls).toEqual([
    [5, 12],
    [10, 12],
    [12, 12],
  ])
  const [config, tags, seconds] = vpnPing.mock.calls[2] as [string, string, number]
  expect([tags, seconds]).toEqual(['proxy,proxy1', 5])
  expect(JSON.parse(config)).toMatchObject({
    log: { loglevel: 'none' },
    outbounds: [{ settings: { servers: [{ address: 's10.example.com' }] } }, {}, { tag: 'direct' }],
  })
})

it('tells servers that all fail from measuring that fails', async () => {
  shellAnswers(answers(-1, -1))
  expect(await measure(links.slice(0, 2))).toEqual([])
  shellAnswers('no JSON')
  // Null means no measurement, while the empty list above means that no server answered.
  expect(await measure(links.slice(0, 2))).toBeNull()
  page.VeskApp = { vpnSupported: () => true }
  expect(await measure(links)).toBeNull()
  page.VeskApp = undefined
  expect(await measure(links)).toBeNull()
})

it("does not measure a slice whose answers could be taken for another link's", async () => {
  const vpnPing = shellAnswers(answers(1))
  expect(await measure(['vless://@refused', links[0]!])).toBeNull()
  expect(vpnPing).not.toHaveBeenCalled()
})

// A size of 0 falls back to five, 2.7 is cut to 2, and -3 is raised to 1, without which the loop
// would never advance.
it.each([
  [undefined, [5, 5, 2]],
  [0, [5, 5, 2]],
  [2.7, [2, 2, 2, 2, 2, 2]],
  [-3, Array<number>(12).fill(1)],
])('cuts slices of %s', (n, sizes) => {
  expect(vpnChunks(links, n).map(slice => slice.length)).toEqual(sizes)
  expect(vpnChunks(links, n).flat()).toEqual(links)
})

it('lets the page draw while it reads a long list', async () => {
  let clock = 0
  // Each look at the clock costs a millisecond, so a pause falls at about every ninth link, some
  // 22 in 200.
  vi.spyOn(performance, 'now').mockImplementation(() => clock++)
  const frames = vi.spyOn(globalThis, 'requestAnimationFrame')
  const many = Array.from({ length: 200 }, (_, at) => (at % 2 ? `trojan://p@s${at}` : 'broken'))
  expect(await usableLinks(many)).toEqual(many.filter(link => link !== 'broken'))
  expect(frames.mock.calls.length).toBeGreaterThan(15)
})
