import { expect, test, vi } from 'vitest'
import type { Message } from '../types'
import type { RealtimeLink } from '../../chats/types'
import { play } from '../../../tests/helpers/others'

const rerenderMsg = vi.fn()

/** A page of its own: only what the device keeps is known. */
async function page(
  answer: () => Promise<object>,
): Promise<{ sent: unknown[]; voting: typeof import('./voting'); connect: () => void }> {
  vi.resetModules()
  const sent: unknown[] = []
  const [{ app }, { S }] = await Promise.all([import('../../core/app'), import('../../core/state')])
  Object.assign(S, { me: { id: 1 }, socket: { connected: true, id: 'a' }, messages: [] })
  play(app, { rerenderMsg, emitAck: (_: string, vote: unknown) => (sent.push(vote), answer()) })
  const voting = await import('./voting')
  let connect!: () => void
  const link = { on: (_: string, connected: () => void) => (connect = connected) } as unknown as RealtimeLink
  for (const hear of (await import('../../core/announce')).announcedAs('onLink')) hear(link)
  return { sent, voting, connect }
}

test('a vote that nobody answered is shown, outlives its page, and goes out with the next link', async () => {
  const options = [1, 2].map(id => ({ id, text: '', votes: 3 }))
  const poll = { id: 5, poll: { multiple: false, my_votes: [1], options, total_voters: 6 } } as unknown as Message
  let shown: number[] = []
  const killed = await page(
    () =>
      new Promise(() => {
        /* no network */
      }),
  )
  killed.voting.vote(poll, 2)
  expect(killed.voting.chosenIn(poll)).toEqual([2])
  expect(killed.voting.countedIn(poll)).toEqual({ votes: [2, 4], voters: 6 })

  const next = await page(async () => ({}))
  expect(next.voting.chosenIn(poll)).toEqual([2])
  const { S } = await import('../../core/state')
  S.messages = [poll]
  rerenderMsg.mockImplementation(message => {
    shown = next.voting.chosenIn(message as Message)
  })
  next.connect()
  // Meanwhile this person has voted on another device, and the server keeps that.
  await vi.waitFor(() => expect(shown).toEqual([1]))
  next.connect()
  expect(next.sent).toEqual([{ message_id: 5, option_ids: [2], made_at: expect.any(Number) as number }])
})

test('a vote of which the server never says a word, over a link that holds, has arrived and is no longer sent', async () => {
  const poll = { id: 6, poll: { multiple: false, options: [] } } as unknown as Message
  const { sent, voting, connect } = await page(async () => ({ error: 'offline' }))
  voting.vote(poll, 2)
  await vi.waitFor(() => expect(voting.chosenIn(poll)).toEqual([]))
  connect()
  expect(sent).toHaveLength(2)
})
