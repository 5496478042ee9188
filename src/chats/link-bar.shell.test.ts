import { expect, test, vi } from 'vitest'
import type { ShellSim } from '../../shell/shell'

// The page learns at load whether it runs in a shell.
await import('../../shell/shell')
const { shellSim } = window as unknown as { shellSim: ShellSim }
const { linkLost } = await import('./link-bar')
const { setApiOrigin, setAuthToken } = await import('../core/net/origins')
const { S } = await import('../core/state')

test("when the server's address is blocked, the shell fetches notices from the one that answers", async () => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', async (address: string) => {
    if (!address.startsWith('https://second.example/')) throw new TypeError('blocked')
    return Response.json({})
  })
  Object.assign(S, {
    me: { id: 1 },
    guest: false,
    socket: { connected: false },
    pushInhouse: true,
    accessOrigins: ['https://second.example'],
  })
  setApiOrigin('https://first.example')
  setAuthToken('login-1')
  linkLost()
  await vi.advanceTimersByTimeAsync(18_000)
  S.socket = null
  vi.useRealTimers()
  expect(shellSim.calls.findLast(({ name }) => name === 'pushInhouse')?.values).toEqual([
    true,
    'https://second.example',
    'login-1',
  ])
})
