// A phone whose engine reports what the test tells it to, and a page that has just been loaded on it.
import { vi, type Mock } from 'vitest'
import type { ShellBridge } from '../core/shell'

type Phone = { [Member in keyof ShellBridge]?: Mock }

export interface Loaded {
  phone: Phone
  /** What the engine reports from now on. */
  reports(state: object): void
  vpn: typeof import('./tunnel') & typeof import('./connect') & typeof import('./engine')
}

const page = globalThis as { VeskApp?: object; __VESK_NATIVE__?: object }

export async function loadOnPhone(engine: 0 | 1 | 2, more: Phone = {}): Promise<Loaded> {
  vi.useRealTimers()
  vi.resetModules()
  localStorage.clear()
  delete document.documentElement.dataset.vpn
  delete document.documentElement.dataset.vpnAt
  let state: object = {}
  const told = (): string => JSON.stringify(state)
  const phone: Phone = {
    vpnSupported: vi.fn(() => engine > 0),
    vpnCaps: vi.fn(() => `{"engine":${engine}}`),
    vpnDiag: vi.fn(() => '{}'),
    vpnStop: vi.fn(),
    ...(engine === 2
      ? { vpnStart2: vi.fn(() => ''), vpnState2: vi.fn(told), vpnSetSplit: vi.fn() }
      : { vpnStart: vi.fn(() => ''), vpnState: vi.fn(told) }),
    ...more,
  }
  page.VeskApp = phone
  page.__VESK_NATIVE__ = { origins: ['https://server.example'] }
  // Late parts first: they load in real time.
  await import('./xray')
  const vpn = { ...(await import('./tunnel')), ...(await import('./connect')), ...(await import('./engine')) }
  vi.useFakeTimers()
  return {
    phone,
    reports: given => {
      state = given
    },
    vpn,
  }
}

export function leavePhone(): void {
  vi.useRealTimers()
  delete page.VeskApp
  delete page.__VESK_NATIVE__
}

export function hide(hidden: boolean): void {
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(hidden)
  document.dispatchEvent(new Event('visibilitychange'))
}
