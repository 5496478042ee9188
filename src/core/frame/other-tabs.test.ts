import { expect, test, vi } from 'vitest'
import { followOtherTabs } from './other-tabs'
import { LOGOUT_PENDING } from '../net/ended-session'
import { ACCOUNTS, ROSTER } from '../net/roster'
import { GUEST_ME, S, type User } from '../state'

const person = (id: number): User => ({ ...GUEST_ME, id, guest: false })
followOtherTabs()

/** What this tab hears after another one has written. */
const written = (key: string): boolean =>
  dispatchEvent(new StorageEvent('storage', { key, newValue: localStorage.getItem(key) }))

test.each<[string, User, () => string, boolean]>([
  [
    'somebody else has signed in',
    person(1),
    () => {
      ACCOUNTS.remember(person(2))
      return ROSTER
    },
    true,
  ],
  [
    'a guest’s tab: somebody has signed in',
    GUEST_ME,
    () => {
      ACCOUNTS.remember(person(2))
      return ROSTER
    },
    true,
  ],
  [
    'the same person has signed in again',
    person(1),
    () => {
      ACCOUNTS.remember(person(1))
      return ROSTER
    },
    false,
  ],
  [
    'signed out',
    person(1),
    () => {
      localStorage.setItem(LOGOUT_PENDING, '1')
      return LOGOUT_PENDING
    },
    true,
  ],
  [
    'the server has heard of it',
    GUEST_ME,
    () => {
      localStorage.removeItem(LOGOUT_PENDING)
      return LOGOUT_PENDING
    },
    false,
  ],
  [
    'another theme',
    person(1),
    () => {
      localStorage.setItem('theme', 'day')
      return 'theme'
    },
    false,
  ],
])('in another tab: %s', (_, me, happens, leaves) => {
  localStorage.clear()
  const reload = vi.spyOn(location, 'reload').mockReturnValue()
  const disconnect = vi.fn()
  Object.assign(S, { me, socket: { disconnect } })
  written(happens())
  expect([reload.mock.calls.length, disconnect.mock.calls.length]).toEqual(leaves ? [1, 1] : [0, 0])
})
