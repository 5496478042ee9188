import { expect, test, vi } from 'vitest'
import { LOGOUT_PENDING } from '../../core/net/ended-session'
import { offGet, offPut } from '../../core/net/offline'
import { S, type User } from '../../core/state'
import { E2EE } from '../keys/e2ee'
import { fakeServer } from '../keys/server.fixture'
import { signOutHere } from './sign-out'

const COPIES = ['u1:/chats', 'boot:config', 'u2:/chats']
const SECRET_KEY = 'secret:priv:5'

const OWN = [
  ...['draft:5', 'draft:1:5', 'typed:1', 'queued:1:abc', 'mentions:1', 'kinds:1', 'up:letter.pdf:9:1'],
  ...['gif_recent_v1', 'recent:1:gif_recent_v1'],
]
const OTHERS = ['draft:12:5', 'mentions:12', 'queued:12:abc', 'recent:12:gif_recent_v1']

async function signedOut(server: Parameters<typeof fakeServer>[0]): Promise<string[]> {
  localStorage.clear()
  const { pub, jwk } = await E2EE.mintIdentity()
  await E2EE.adoptPriv(jwk, pub, 1)
  for (const key of OWN) localStorage.setItem(key, 'of the account')
  const close = vi.fn()
  vi.stubGlobal('navigator', {
    serviceWorker: { getRegistration: async () => ({ getNotifications: async () => [{ close }] }) },
  })
  localStorage.setItem('theme', 'night')
  for (const key of OTHERS) localStorage.setItem(key, 'of another account on this device')
  S.me = { id: 1 } as User
  for (const key of COPIES) await offPut('kv', key, 'copy')
  await offPut('kv', SECRET_KEY, { jwk: 'key', person: { title: 'رضا' } })
  await offPut('msgs', 5, { uid: 1 })
  const asked = fakeServer(server)
  const done = signOutHere()
  expect(localStorage.getItem('leaving'), 'for an app that is closed now').toBe('1')
  await done
  expect(await offGet('msgs', 5)).toBeNull()
  expect(await Promise.all(COPIES.map(key => offGet('kv', key)))).toEqual([null, null, 'copy'])
  expect(await offGet('kv', SECRET_KEY)).toEqual({ jwk: 'key' })
  expect(E2EE.ready()).toBe(false)
  expect(close).toHaveBeenCalled()
  expect(asked.map(({ path }) => path)).toEqual(['/logout'])
  return Object.keys(localStorage).sort()
}

test('nothing of the account stays but its key; a login that the server still holds is marked', async () => {
  vi.spyOn(location, 'reload').mockReturnValue()
  const stays = [...OTHERS, 'e2ee_priv_1', 'latest', 'theme', 'vesk_accounts'].sort()
  expect(await signedOut({ '/logout': {} })).toEqual(stays)
  expect(await signedOut({})).toEqual([...stays, LOGOUT_PENDING].sort())
  S.me = null
})
