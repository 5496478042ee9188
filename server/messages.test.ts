// @vitest-environment node
import type { Socket } from 'socket.io-client'
import { beforeAll, expect, test } from 'vitest'
import type { Message } from '../src/conversation/types'
import './messenger'
import { ask, connect, newcomer, restart, trialServer, type Newcomer } from './trial'

// Registers the server's start before the hook below, whose first requests already need it.
trialServer()

let sara: Newcomer, reza: Newcomer, chat: number
let hers: Socket, his: Socket

const wrapped = JSON.stringify({ eph: 'AAAA', iv: 'AAAA', wk: 'AAAA' })
/**
 * Nothing is really encrypted: the ciphertext is just the words in base64. Each reader passed in
 * gets an entry of their own, with the same wrapped key in it.
 */
const sealed = (words: string, ...readers: Newcomer[]): object => ({
  enc: 1, body: JSON.stringify({ iv: 'AAAA', ct: Buffer.from(words).toString('base64') }),
  keys: readers.map(({ user }) => ({ user_id: user.id, payload: wrapped })),
})
interface Ack { message?: Message; error?: string; retry_after?: number; code?: string }
const send = (link: Socket, payload: object): Promise<Ack> => link.timeout(2000).emitWithAck('message:send', { chat_id: chat, type: 'text', ...payload }) as Promise<Ack>
/**
 * Listens from the moment of the call, and for one event only. Call it before the action that
 * causes the event: one that has already come is missed and the promise stays open.
 */
const next = <T>(link: Socket, event: string): Promise<T> => new Promise(resolve => { link.once(event, resolve) })

beforeAll(async () => {
  [sara, reza] = await Promise.all([newcomer('sara'), newcomer('reza')])
  ;[hers, his] = await Promise.all([connect(sara), connect(reza)])
  chat = (await ask<{ chat: { id: number } }>('POST /chats/private', { as: sara, body: { user_id: reza.user.id } })).body.chat.id
})

test('a first message', async () => {
  const arrives = next<{ message: Message }>(his, 'message:new')
  const { message } = await send(hers, { cid: 'one', ...sealed('سلام', sara, reza) })
  expect(message).toMatchObject({ sender_id: sara.user.id, client_id: 'one', enc: 1, enc_key: wrapped, read: false })
  // The cid goes back to its sender above, but not to the other person.
  expect((await arrives).message).not.toHaveProperty('client_id')
  await restart()
})
