import { afterEach, expect, it, vi } from 'vitest'
import { vpnNormalize } from './phases'
import { hide, leavePhone, loadOnPhone } from './phone.fixture'

afterEach(leavePhone)
const seconds = (count: number): Promise<unknown> => vi.advanceTimersByTimeAsync(count * 1000)
const root = document.documentElement.dataset

it.each([
  [2, {}, { phase: 'idle', state: '', splitIran: true, up: 0 }],
  [
    2,
    { state: 'dancing', tx: -5, done: 'x', splitIran: false },
    { phase: 'connecting', state: 'connecting', up: 0, done: 0, splitIran: false },
  ],
  [
    2,
    { state: 'switching', active: { label: 'Berlin', core: 'c' }, rx: 7, country: 'DE' },
    { state: 'connected', label: 'Berlin', core: 'c', down: 7, country: 'DE' },
  ],
  [2, { state: 'searching', active: null, error: {} }, { state: 'connecting', label: '', error: '' }],
  [1, null, { phase: 'idle', state: '', splitIran: true, core: 'xray' }],
  [1, { error: 'no route' }, { phase: 'error', state: '', error: 'no route' }],
  [
    1,
    { state: 'connecting', error: 'old', own: 1, engine: 9 },
    { phase: 'connecting', state: 'connecting', own: 1, engine: 1 },
  ],
] as const)('engine %i reports %o', (engine, raw, expected) =>
  expect(vpnNormalize(raw, engine)).toMatchObject(expected),
)

it('a missing engine is asked for again after 5 s, a found one never', async () => {
  const { vpn, phone } = await loadOnPhone(0)
  vpn.supported()
  phone.vpnSupported!.mockReturnValue(true)
  await seconds(5)
  expect([vpn.supported(), vpn.engine2()]).toEqual([false, false])
  await seconds(0.1)
  phone.vpnSupported!.mockReturnValueOnce(true).mockReturnValue(false)
  expect(vpn.supported()).toBe(true)
  await seconds(60)
  expect(vpn.supported()).toBe(true)
})

it("the page's root follows the phase; what was so when the page began is no news", async () => {
  const { vpn, reports } = await loadOnPhone(2)
  const heard = vi.fn()
  document.addEventListener('vesk:vpn', heard)
  vpn.read()
  expect([root.vpn, root.vpnAt, heard.mock.calls.length]).toEqual(['idle', undefined, 0])
  reports({ state: 'connected' })
  expect(vpn.read().phase).toBe('idle')
  vpn.read(true)
  expect([root.vpn, root.vpnAt, heard.mock.calls.length]).toEqual(['connected', String(Date.now()), 1])
  document.removeEventListener('vesk:vpn', heard)
})

it('wakes listeners for what a screen shows; one that fails keeps none of the others from it', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {
    /* expected */
  })
  const { vpn, reports } = await loadOnPhone(2)
  const heard = vi.fn()
  const ends = [
    vpn.watch(() => {
      throw new Error('a screen that has gone')
    }),
    vpn.watch(heard),
  ]
  await seconds(1)
  heard.mockClear()
  await seconds(3)
  expect(heard).not.toHaveBeenCalled()
  reports({ state: 'connected', tx: 1 })
  await seconds(1)
  reports({ state: 'connected', tx: 2 })
  await seconds(3)
  expect(heard).toHaveBeenCalledTimes(2)
  for (const end of ends) end()
  expect(vi.getTimerCount()).toBe(0)
})

it('a hidden page asks nothing; without a tunnel the asking ends after a while, and begins anew on return', async () => {
  const { vpn, phone, reports } = await loadOnPhone(2)
  reports({ state: 'connected' })
  vpn.watch(() => {
    /* somebody looks */
  })
  const asked = phone.vpnState2!
  hide(true)
  asked.mockClear()
  await seconds(60)
  expect(asked).not.toHaveBeenCalled()
  hide(false)
  expect(asked).toHaveBeenCalledOnce()
  reports({})
  await seconds(60)
  expect(asked).toHaveBeenCalledTimes(32)
  document.dispatchEvent(new Event('resume'))
  await seconds(1)
  expect(asked).toHaveBeenCalledTimes(34)
})
