import { expect, test, vi } from 'vitest'
import type { ShellSim } from '../../../shell/shell'
import vectors from './vectors.json'

// The page learns at load whether it runs in a shell.
await import('../../../shell/shell')
const { shellSim } = window as unknown as { shellSim: ShellSim }
const { setApiOrigin, setAuthToken } = await import('../../core/net/origins')
const { S } = await import('../../core/state')
const { E2EE } = await import('./e2ee')
const { leaveCopy } = await import('./leave-copy')

test('whoever leaves a copy of their key goes on getting notices, under the login that it took', async () => {
  const {
    identity,
    password: { salt },
  } = vectors
  Object.assign(S, { me: { id: 7, username: 'sara' }, guest: false, pushInhouse: true })
  setApiOrigin('https://a.example')
  setAuthToken('login-1')
  shellSim.setNotifications('granted')
  await E2EE.adoptPriv(identity.jwk, identity.pub, 7)
  const asked: unknown[] = []
  vi.stubGlobal('fetch', async (address: string, { headers }: RequestInit) => {
    const path = new URL(address).pathname
    asked.push([path, new Headers(headers).get('Authorization')])
    return Response.json(
      path === '/api/auth/params' ? { salt, ver: 2 } : path === '/api/login' ? { token: 'login-2' } : {},
    )
  })
  await leaveCopy('a long password')
  await vi.waitFor(() => expect(asked).toContainEqual(['/api/push/fcm/register', 'Bearer login-2']))
  expect(shellSim.calls).toContainEqual({ name: 'pushInhouse', values: [true, 'https://a.example', 'login-2'] })
})
