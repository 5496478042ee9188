import { beforeEach, expect, test, vi } from 'vitest'
import { watchLinks } from './link-state'
import './links'
import './peers'
import './renegotiation'
import { Call, join, resetCall, steps, type CallPeer } from '../call'

let ended: unknown[]

/** Links in these states, as they are from this second on. */
type Then = Record<number, RTCPeerConnectionState[]>

beforeEach(() => {
  ended = []
  resetCall()
  join({
    setCallNote: text => {
      Call.note = text ? { text } : null
    },
    endCall: how => {
      ended.push(how)
      Call.peers.clear()
    },
  })
})

test.each<[string, Then, number | undefined]>([
  ['two whose link dies', { 0: ['connected'], 10: ['disconnected'], 26: ['failed'], 30: ['disconnected'] }, 70],
  ['two whose link is back in time', { 0: ['connected'], 10: ['failed'], 69: ['connected'] }, undefined],
  ['a group in which we still hear one', { 0: ['connected', 'connected'], 10: ['failed', 'connected'] }, undefined],
  [
    'a group in which we hear nobody',
    { 0: ['connected', 'connected'], 10: ['failed', 'connected'], 20: ['failed', 'failed'] },
    80,
  ],
  ['two who only had a link to the third, who leaves', { 0: ['connecting', 'connected'], 10: ['connecting'] }, 70],
  ['all have left, and somebody is still rung', { 0: ['connected'], 10: [] }, undefined],
])('%s', (_, then, over) => {
  vi.useFakeTimers()
  let endedAt: number | undefined
  for (let second = 0; second < 200 && endedAt === undefined; second++, vi.advanceTimersByTime(1000)) {
    if (then[second])
      Call.peers = new Map(then[second]!.map((connectionState, id) => [id, { pc: { connectionState } } as CallPeer]))
    watchLinks()
    if (ended.length) endedAt = second
  }
  expect([endedAt, ended]).toEqual([over, over ? ['link lost'] : []])
  vi.useRealTimers()
})

test('a camera that was opened while the link was still being made is offered as soon as it stands, however long that took', async () => {
  join({ markConnected: vi.fn(), updateTile: vi.fn(), applyBitrates: vi.fn() })
  const peer = steps.callPeer({ id: 2, name: 'رضا' }, { modern: true })
  const pc = {
    signalingState: 'stable',
    connectionState: 'connecting',
    // The other side had the first word.
    currentLocalDescription: { type: 'answer' },
    localDescription: { toJSON: vi.fn() },
    getTransceivers: () => [{ sender: { track: {} }, currentDirection: null }],
    createOffer: vi.fn(),
    setLocalDescription: vi.fn(),
  }
  peer.pc = pc as unknown as RTCPeerConnection
  steps.renegotiate(peer)
  // After each exchange.
  for (let times = 0; times < 3; times++) await steps.renegoNow(peer)
  expect(pc.createOffer).not.toHaveBeenCalled()
  pc.connectionState = 'connected'
  steps.onPeerState(peer)
  await vi.waitFor(() => expect(pc.createOffer).toHaveBeenCalled())
})
