import { expect, test, vi } from 'vitest'
import './peers'
import { api } from '../../core/net/api'
import { steps } from '../call'

vi.mock('../../core/net/api', async original => ({ ...(await original<object>()), api: vi.fn() }))

test('relays that a slow server names after the link was made still serve it', async () => {
  vi.useFakeTimers()
  const ice_servers = [{ urls: 'turn:relay.example' }]
  vi.mocked(api).mockReturnValue(
    new Promise(resolve => {
      setTimeout(resolve, 3000, { ice_servers })
    }),
  )
  const reading = steps.refreshIce()
  await vi.advanceTimersByTimeAsync(1500)
  await reading
  const setConfiguration = vi.fn()
  steps.callPeer({ id: 2, name: 'رضا' }).pc = {
    signalingState: 'stable',
    setConfiguration,
  } as unknown as RTCPeerConnection
  await vi.advanceTimersByTimeAsync(1500)
  expect(setConfiguration).toHaveBeenCalledWith({ iceServers: ice_servers })
  vi.useRealTimers()
})
