import { beforeEach, expect, test } from 'vitest'
import { copiedTail, forgetMessages, forgetThread, living, rememberTail } from './copies'
import type { Message } from './types'
import { threadPut } from '../core/net/copies'
import { S, type User } from '../core/state'

const message = (id: number, fields: Partial<Message> = {}): Message => ({ id, chat_id: 3, text: `${id}`, ...fields }) as Message
const kept = async (chat: number): Promise<number[]> => (await copiedTail(chat)).map(({ id }) => id)

beforeEach(() => {
  S.me = { id: 1 } as User
  S.msgCache = new Map()
})

test('a deleted or burned message is gone from memory, from the device and from late answers', async () => {
  await threadPut(3, [message(1), message(2), message(3)])
  await threadPut(4, [message(7), message(8)])
  await forgetMessages([2], 3)
  // Nobody says in which chat that one was.
  await forgetMessages([8])
  expect([await kept(3), await kept(4)]).toEqual([[1, 3], [7]])
  expect(living([message(2), message(5)]).map(({ id }) => id)).toEqual([5])

  rememberTail(3, [message(1), message(3), message(-4, { pending: true })])
  await forgetMessages([3], 3)
  expect(await kept(3)).toEqual([1])
  await forgetThread(3)
  expect(await kept(3)).toEqual([])
})

test('what has destroyed itself meanwhile stays away, and another account reads nothing', async () => {
  const now = Date.now() / 1000
  await threadPut(5, [message(21, { expires_at: now - 1 }), message(22, { expires_at: now + 60 }), message(23)])
  expect(await kept(5)).toEqual([22, 23])
  S.me = { id: 2 } as User
  expect(await kept(5)).toEqual([])
})
