import { afterEach, expect, it, vi } from 'vitest'
import type { S as State } from '../core/state'
import { hide, leavePhone, loadOnPhone, type Loaded } from './phone.fixture'

const api = vi.fn(async (_path: string, _options: { body: Record<string, unknown> }) => ({}))
vi.mock('../core/net/api', async original => ({
  ...(await original<object>()),
  api: (...given: Parameters<typeof api>) => api(...given),
}))

afterEach(leavePhone)
const seconds = (count: number): Promise<unknown> => vi.advanceTimersByTimeAsync(count * 1000)
const sent = (): unknown[] => api.mock.calls.map(([, { body }]) => body.vpn)

async function started(guest = false): Promise<Loaded & { S: typeof State }> {
  api.mockClear()
  const loaded = await loadOnPhone(2, {
    vpnDiag: vi.fn(() => '{"sdk":34}'),
    notifEnabled: vi.fn(() => true),
    installer: vi.fn(() => 'desktop'),
  })
  vi.useRealTimers()
  const { S, GUEST_ME } = await import('../core/state')
  const { CLIENT_STATE } = await import('./client-state')
  vi.useFakeTimers()
  S.me = { ...GUEST_ME, id: 5 }
  S.guest = guest
  CLIENT_STATE.start()
  await seconds(0)
  return { ...loaded, S }
}

it('reports its start, each minute, and each change of the tunnel; a hidden page nothing', async () => {
  const { reports } = await started()
  expect(api.mock.calls).toEqual([
    [
      '/client/state',
      {
        method: 'POST',
        body: {
          version: expect.any(String) as string,
          platform: 'android-app',
          kind: 'desktop-app',
          notif: 'on',
          sdk: 34,
          vpn: '',
        },
      },
    ],
  ])
  reports({ state: 'measuring' })
  await seconds(2)
  for (let tx = 0; tx < 5; tx++) {
    reports({ state: 'connected', tx })
    await seconds(1)
  }
  expect(sent()).toEqual(['', 'connecting', 'connected'])
  await seconds(60)
  expect(api).toHaveBeenCalledTimes(4)
  hide(true)
  await seconds(300)
  expect(api).toHaveBeenCalledTimes(4)
})

it('a report that got lost is made up for by the next one', async () => {
  const { reports } = await started()
  reports({ state: 'connected' })
  api.mockRejectedValueOnce(new Error('unreached'))
  await seconds(1)
  reports({})
  await seconds(1)
  reports({ state: 'connected' })
  await seconds(1)
  expect(sent()).toEqual(['', 'connected', '', 'connected'])
})

it('nobody hears of a guest', async () => {
  const { reports } = await started(true)
  reports({ state: 'connected' })
  await seconds(120)
  expect(api).not.toHaveBeenCalled()
})
