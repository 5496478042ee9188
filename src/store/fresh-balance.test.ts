import { expect, test, vi } from 'vitest'
import type { RealtimeLink } from '../chats/types'
import { app } from '../core/app'
import { settlePurchases } from '../core/net/purchases'
import { GUEST_ME, S } from '../core/state'
import { freshenBalance, watchBalance } from './fresh-balance'
import { play } from '../../tests/helpers/others'

vi.mock('../core/net/purchases', () => ({ settlePurchases: vi.fn() }))

test('money that moved while nobody heard of it is read as soon as a balance is on screen, and once', () => {
  S.me = { ...GUEST_ME, id: 7, role: 'user' }
  S.guest = false
  const hears: Record<string, () => void> = {}
  watchBalance({
    on: (event: string, then: () => void) => {
      hears[event] = then
    },
  } as unknown as RealtimeLink)
  const balance = document.createElement('b')
  balance.dataset.balance = ''
  document.body.append(balance)
  hears.connect!()
  expect(settlePurchases).not.toHaveBeenCalled()
  balance.remove()
  hears.disconnect!()
  hears.connect!()
  expect(settlePurchases).not.toHaveBeenCalled()
  document.body.append(balance)
  freshenBalance()
  freshenBalance()
  expect(settlePurchases).toHaveBeenCalledTimes(1)
  // Asked without a network, it knows no more than before.
  hears.disconnect!()
  freshenBalance()
  hears.connect!()
  expect(settlePurchases).toHaveBeenCalledTimes(3)

  // The wallet's page lists requests and transactions too.
  const loadWallet = vi.fn()
  play(app, { loadWallet })
  const freshenServices = vi.fn()
  play(app, { freshenServices })
  S.tab = 'wallet'
  hears.disconnect!()
  hears.connect!()
  expect([loadWallet, freshenServices].map(({ mock }) => mock.calls.length)).toEqual([1, 0])

  // Another phone has renewed a service, or support has extended it.
  S.tab = 'home'
  hears.disconnect!()
  hears.connect!()
  expect(freshenServices).toHaveBeenCalledTimes(1)
})
