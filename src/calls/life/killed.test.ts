import { expect, test, vi } from 'vitest'
import type { SendPayload } from '../../accounts/types'
import type { Chat } from '../../chats/types'
import type { User } from '../../core/state'
import { play } from '../../../tests/helpers/others'

const api = vi.hoisted(() => vi.fn(async () => ({})))
vi.mock('../../core/net/api', async original => ({ ...(await original<object>()), api }))

const lines: SendPayload[] = []
// A page that is dead writes nothing any more.
vi.spyOn(globalThis, 'setInterval').mockReturnValue(0 as never)

/** A page that has just been opened. What the one before has left is still there, except for its lock. */
async function start(): Promise<typeof import('./killed') & typeof import('../call') & typeof import('./answering')> {
  Object.defineProperty(navigator, 'locks', {
    configurable: true,
    value: { request: async (...given: unknown[]) => (given.at(-1) as (lock: object) => unknown)({}) },
  })
  vi.resetModules()
  const [{ app }, { S }] = await Promise.all([import('../../core/app'), import('../../core/state')])
  Object.assign(S, { me: { id: 1 } as User, chats: [{ id: 7, type: 'private', peer_id: 2 } as Chat] })
  play(app, { isSecretChat: () => false, outboxAdd: async line => (lines.push(line), null) })
  return { ...(await import('./killed')), ...(await import('../call')), ...(await import('./answering')) }
}

test('an answer that perhaps never arrived ends no call that another device has taken since', async () => {
  const { Call, sendAnswer } = await start()
  Object.assign(Call, { room: 'r0', peer: 2 })
  sendAnswer()
  await (await start()).endKilledCall()
  expect(api).not.toHaveBeenCalled()
})

test("an app that is killed in a call loses its small values, but neither the call's place nor its line", async () => {
  const { Call, noteCall } = await start()
  Object.assign(Call, { room: 'r1', caller: true, logPeer: 2 })
  noteCall()
  localStorage.clear()
  api.mockRejectedValueOnce(new Error('lost on a bad line'))
  await (await start()).endKilledCall()
  expect(api).toHaveBeenCalledWith('/call/leave', { method: 'POST', body: { room: 'r1' } })
  expect(lines).toMatchObject([{ chat_id: 7, cid: 'call-r1' }])
  // The next look frees the place; the line waits in its chat already, or was taken back there.
  await (await start()).endKilledCall()
  expect([lines.length, api.mock.calls.length]).toEqual([1, 2])
})

test('a tab that crashed in a call: the other one ends it as soon as it is looked at', async () => {
  const { Call, noteCall } = await start()
  Object.assign(Call, { room: 'r2' })
  noteCall()
  await start()
  await import('./page')
  document.dispatchEvent(new Event('visibilitychange'))
  await vi.waitFor(() => expect(api).toHaveBeenCalledWith('/call/leave', { method: 'POST', body: { room: 'r2' } }))
})
