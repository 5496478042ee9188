import { expect, test, vi } from 'vitest'

// The page learns at load whether it runs in a shell.
await import('../../../shell/shell')
const { deviceMemory } = await import('../../core/device')
const { offGet, offPut } = await import('../../core/net/offline')
const { authToken, setApiOrigin, setAuthToken } = await import('../../core/net/origins')
const { ACCOUNTS } = await import('../../core/net/roster')
const { S } = await import('../../core/state')
const { forgetAccount, signOutHere } = await import('./sign-out')

test('the login has left the phone before the server is asked, which still learns whose it was', async () => {
  const me = { id: 1, username: 'sara' } as NonNullable<typeof S.me>
  Object.assign(S, { me, _fcmToken: 'phone-1' })
  setApiOrigin('https://a.example')
  setAuthToken('login-1')
  ACCOUNTS.remember(me, 'login-1')
  const asked: unknown[] = []
  vi.stubGlobal('fetch', async (address: string, { headers }: RequestInit) => {
    asked.push([
      new URL(address).pathname,
      new Headers(headers).get('Authorization'),
      authToken(),
      ACCOUNTS.list()[0]!.token,
    ])
    throw new TypeError('unreached')
  })
  await signOutHere()
  expect(asked).toEqual(['/api/push/fcm/unregister', '/api/logout'].map(path => [path, 'Bearer login-1', '', '']))
  // Without a cookie there is nothing for the next start to take back.
  expect(deviceMemory.get('logout_pending')).toBeNull()
})

test('killed while the copies go, the phone no longer starts as this account', async () => {
  await offPut('kv', 'boot:config', { v: { me: { id: 1 } } })
  for (let n = 0; n < 50; n++) await offPut('kv', `u1:sealed:${n}`, 'words')
  setAuthToken('login-1')
  const leaving = signOutHere()
  expect([authToken(), deviceMemory.get('leaving')]).toEqual(['', '1'])
  while (await offGet('kv', 'u1:sealed:0')) {
    /* it takes its time */
  }
  expect(await offGet('kv', 'boot:config')).toBeNull()
  await leaving
  expect(await offGet('kv', 'u1:sealed:49')).toBeNull()
})

test('whoever signs in while the phone still forgets the last login keeps theirs', async () => {
  setAuthToken('login-1')
  const forgetting = forgetAccount(1)
  setAuthToken('login-2')
  await forgetting
  expect(authToken()).toBe('login-2')
})
