import { afterEach, expect, it, vi } from 'vitest'
import { coreRefuses } from '../../shell/core-check'
import { hide, leavePhone, loadOnPhone } from './phone.fixture'

afterEach(leavePhone)
const seconds = (count: number): Promise<unknown> => vi.advanceTimersByTimeAsync(count * 1000)
const links = Array.from({ length: 12 }, (_, at) => `trojan://p@s${at}.example.com#server%20${at}`)
const jobOf = (mock: { mock: { calls: unknown[][] } }): Record<string, unknown> =>
  JSON.parse(mock.mock.calls[0]![0] as string) as Record<string, unknown>

it('a changed mind while the links are read: idle at once, and never a start', async () => {
  const { vpn, phone } = await loadOnPhone(2)
  let answer!: (live: { links: string[] }) => void
  const first = vpn.connect(
    () =>
      new Promise(resolve => {
        answer = resolve
      }),
  )
  expect(vpn.read().phase).toBe('connecting')
  vpn.disconnect()
  expect(vpn.read()).toMatchObject({ phase: 'idle', state: '' })
  answer({ links })
  await expect(first).rejects.toMatchObject({ cancelled: true })
  expect(phone.vpnStart2).not.toHaveBeenCalled()
  expect(vpn.read(true).phase).toBe('idle')
})

it('of two taps only the second reaches the engine', async () => {
  const { vpn, phone } = await loadOnPhone(2)
  let fail!: (reason: Error) => void
  const first = vpn.connect(
    () =>
      new Promise((_, reject) => {
        fail = reject
      }),
    'one',
  )
  await vpn.connect({ links }, 'two')
  fail(new Error('late'))
  await expect(first).rejects.toMatchObject({ cancelled: true })
  expect(phone.vpnStart2).toHaveBeenCalledOnce()
  expect([jobOf(phone.vpnStart2!).label, vpn.read(true).phase]).toEqual(['two', 'connecting'])
})

it('a tunnel that is still going down neither shows nor ends the next attempt', async () => {
  const { vpn, reports, phone } = await loadOnPhone(2)
  reports({ state: 'connected', tx: 9, active: { label: 'old' } })
  vpn.disconnect()
  expect(vpn.read()).toMatchObject({ phase: 'idle', up: 0, label: '' })
  let answer!: (live: { links: string[] }) => void
  const next = vpn.connect(
    () =>
      new Promise(resolve => {
        answer = resolve
      }),
  )
  await seconds(2)
  expect(vpn.read()).toMatchObject({ phase: 'connecting', label: '' })
  phone.vpnStart2!.mockImplementation(() => {
    reports({ state: 'measuring', done: 1, total: 12 })
    return ''
  })
  answer({ links })
  await next
  expect(vpn.read()).toMatchObject({ phase: 'measuring', done: 1 })
})

it('an engine that will not stop shows again after 3 s', async () => {
  const { vpn, reports } = await loadOnPhone(2)
  reports({ state: 'connected' })
  vpn.disconnect()
  await seconds(2.9)
  expect(vpn.read(true).phase).toBe('idle')
  await seconds(0.2)
  expect(vpn.read(true).phase).toBe('connected')
})

it('an old failure of the engine does not end a new attempt, a new one does', async () => {
  const { vpn, reports } = await loadOnPhone(2)
  reports({ state: 'error', error: 'old' })
  await vpn.connect({ links })
  expect(vpn.read(true)).toMatchObject({ phase: 'connecting', error: '' })
  reports({ state: 'error', error: 'new' })
  expect(vpn.read(true)).toMatchObject({ phase: 'error', error: 'new' })
  // What the page found out by itself is newer than what the engine still repeats.
  await expect(vpn.connect({ links: [] })).rejects.toThrow()
  expect(vpn.read(true).error).toBe('برای این سرویس کانفیگی ثبت نشده')
})

it.each([
  [true, 2, 'starting'],
  [true, 1, 'unreached'],
  [false, 2, 'unreached'],
] as const)('the links could not be read, no server answered: %s, engine %i', async (noServer, engine, outcome) => {
  const { vpn, phone } = await loadOnPhone(engine)
  const { Explained } = await import('../core/failures')
  const connecting = vpn
    .connect(() => Promise.reject(Object.assign(new Explained('unreached'), { noServer })))
    .catch((reason: Error) => reason.message)
  expect(await connecting).toBe(outcome)
  if (outcome === 'starting') expect(jobOf(phone.vpnStart2!).links).toEqual([])
  else expect(vpn.read(true)).toMatchObject({ phase: 'error', error: 'unreached' })
  await seconds(61)
  expect(vpn.read(true).phase).toBe('idle')
})

it.each([
  [undefined, undefined, 15],
  [3, 2_000_002, 5],
  [100, undefined, 60],
  [7.6, undefined, 8],
  [30, 2_000_001, 120],
])('re-checks: %s minutes asked for, shell %s', async (asked, native, everyMin) => {
  const { vpn, phone } = await loadOnPhone(2, { otaInfo: vi.fn(() => JSON.stringify({ native })) })
  const { S } = await import('../core/state')
  S.vpnRecheckMin = asked
  await vpn.connect({ links })
  expect(jobOf(phone.vpnStart2!)).not.toHaveProperty('refresh')
  localStorage.setItem('vesk_tok', 'secret')
  phone.vpnStart2!.mockClear()
  await vpn.connect({ links }, 'home', undefined, { serviceId: 7 })
  expect(jobOf(phone.vpnStart2!).refresh).toEqual({
    url: 'https://server.example/api/services/7',
    token: 'secret',
    everyMin,
  })
})

it.each([
  [{ consent: false, consentError: 'blocked by the owner' }, 'اجازهٔ VPN باز نشد: blocked by the owner'],
  [{ consent: true }, ''],
])('Android asks the person, who does not agree: %o', async (diagnosis, error) => {
  const { vpn, phone } = await loadOnPhone(2)
  phone.vpnDiag!.mockReturnValue(JSON.stringify(diagnosis))
  phone.vpnStart2!.mockReturnValue('consent')
  vpn.watch(() => {
    /* somebody looks */
  })
  expect(await vpn.connect({ links })).toBe('consent')
  expect(vpn.read()).toMatchObject({ phase: 'connecting', consent: true })
  await seconds(2)
  hide(false)
  await seconds(3.5)
  expect(vpn.read().consent).toBe(true)
  await seconds(1.5)
  expect(vpn.read()).toMatchObject({ phase: 'idle', consent: false })
  await seconds(41)
  expect(vpn.read().error).toBe(error)
})

it('a start that is refused says why', async () => {
  const { vpn, phone } = await loadOnPhone(2)
  vi.spyOn(console, 'error').mockImplementation(() => {
    /* where a machine's words belong */
  })
  phone
    .vpnStart2!.mockReturnValueOnce('موتور مشغول است')
    .mockReturnValueOnce('busy')
    .mockImplementationOnce(() => {
      throw new Error('java.lang.Error')
    })
  await expect(vpn.connect({ links })).rejects.toThrow(/^موتور مشغول است$/)
  await expect(vpn.connect({ links })).rejects.toThrow('شروع نشد: busy')
  await expect(vpn.connect({ links })).rejects.toThrow(/^شروع نشد$/)
  await expect(vpn.connect({ links: ['no link'] })).rejects.toThrow('برای این سرویس کانفیگی ثبت نشده')
  expect(vpn.read(true).phase).toBe('error')
})

/** The shell's older engine, whose servers answer in the reverse of their order. */
async function measuringPhone(): ReturnType<typeof loadOnPhone> {
  let delay = 900
  const vpnPing = vi.fn((config: string, tags: string) =>
    coreRefuses(config)
      ? '{}'
      : JSON.stringify({ results: tags.split(',').map(() => ({ success: true, delay: delay-- })) }),
  )
  return loadOnPhone(1, { vpnPing, vpnTest: vi.fn(coreRefuses) })
}
const serversOf = (config: unknown): string[] => (config as string).match(/\w+\.example\.com(?=","port)/g) ?? []

it.each([
  ['an old cipher', 'ss://rc4-md5:p@odd.example.com:8388'],
  ['no password', 'ss://aes-256-gcm:@odd.example.com:8388'],
  ['a transport that nobody knows', 'trojan://p@odd.example.com?type=dance'],
])('one odd link takes no other server away: %s', async (_, odd) => {
  const { vpn, phone } = await measuringPhone()
  const connecting = vpn.connect({ links: [...links.slice(0, 2), odd, links[3]!] })
  await seconds(2)
  expect(await connecting).toBe('starting')
  expect(phone.vpnPing!.mock.calls.map(([config]) => serversOf(config))).toEqual([
    ['s0.example.com', 's1.example.com', 's3.example.com'],
  ])
  expect(serversOf(phone.vpnStart!.mock.calls[0]![0])).toEqual(['s3.example.com', 's1.example.com', 's0.example.com'])
})

it('the older engine gets the three quickest servers, tested first', async () => {
  const { vpn, phone } = await measuringPhone()
  const seen: (string | number)[][] = []
  vpn.watch(({ phase, done, total }) => seen.push([phase, done, total]))
  const connecting = vpn.connect({ links: [...links, 'trojan://p@far.example.com:70000'] })
  await seconds(1)
  expect(await connecting).toBe('starting')
  expect(seen).toEqual([
    ['idle', 0, 0],
    ['connecting', 0, 0],
    ['measuring', 0, 12],
    ['measuring', 5, 12],
    ['measuring', 10, 12],
    ['measuring', 12, 12],
    ['connecting', 0, 0],
  ])
  const [config, port, label] = phone.vpnStart!.mock.calls[0] as [string, number, string]
  expect(serversOf(config)).toEqual(['s11.example.com', 's10.example.com', 's9.example.com'])
  expect(phone.vpnTest).toHaveBeenLastCalledWith(config)
  expect(port >= 10_800 && port < 11_200).toBe(true)
  expect([label, vpn.server()]).toEqual(['server 11', 'server 11'])
})

it('a tap while measuring ends it: no more servers are measured, nothing starts', async () => {
  const { vpn, phone } = await measuringPhone()
  const connecting = vpn.connect({ links }).catch((reason: unknown) => reason)
  await vi.waitUntil(() => phone.vpnPing!.mock.calls.length === 1, { interval: 5 })
  vpn.disconnect()
  expect(vpn.read().phase).toBe('idle')
  await seconds(2)
  expect(await connecting).toMatchObject({ cancelled: true })
  expect([phone.vpnPing!.mock.calls.length, phone.vpnStart!.mock.calls.length]).toEqual([1, 0])
})

it('the older engine: what cannot run, and what the core refuses, is told before any start', async () => {
  const { vpn, phone } = await measuringPhone()
  await expect(vpn.connect({ links: ['hysteria2://a@b', 'vless://@b'] })).rejects.toThrow(
    'هیچ‌کدام از ۲ کانفیگِ این سرویس اجرا نمی‌شود — این نوع کانفیگ پشتیبانی نمی‌شود (hysteria2) · لینک vless بدون شناسه (vless)',
  )
  phone.vpnTest!.mockReturnValue('bad key')
  const refused = expect(vpn.connect({ links })).rejects.toThrow('کانفیگ پذیرفته نشد: bad key')
  await seconds(1)
  await refused
  expect(phone.vpnStart).not.toHaveBeenCalled()
})

it("Iran's sites: the choice is kept on the phone, and the newer engine hears of it", async () => {
  const { vpn, phone } = await loadOnPhone(2)
  expect(vpn.splitIran()).toBe(true)
  vpn.setSplit(false)
  expect([vpn.splitIran(), phone.vpnSetSplit!.mock.calls]).toEqual([false, [[false]]])
})

it.each([
  [undefined, true],
  [0, true],
  [502, true],
  [404, false],
  [426, false],
])('status %s: no server answered: %s', async (status, none) => {
  const { vpn } = await loadOnPhone(0)
  expect(vpn.vpnNoServerAnswer({ status })).toBe(none)
})
