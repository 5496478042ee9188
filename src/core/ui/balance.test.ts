import { expect, test } from 'vitest'
import { S } from '../state'
import { askBalance } from './balance'

test('answers about the wallet overtake each other: the one asked for last counts, unless it never comes', () => {
  S.me = { id: 1, public_id: 1, username: 'a', display_name: 'a', role: 'user', avatar: '' }
  const before = askBalance()
  const after = askBalance()
  askBalance()
  after(0)
  before(79_000)
  expect(S.me.wallet_balance).toBe(0)
})
