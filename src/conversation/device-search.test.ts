import { beforeEach, expect, test, vi } from 'vitest'
import type { Message } from './types'
import { deviceSearchPages, newDeviceSearch } from './device-search'
import { learned } from './history/device'
import { openTestChat, said } from './rows/rows.fixture'
import { offer } from '../core/app'
import { S } from '../core/state'

/** What the server has: sealed, oldest first. */
let history: Message[]
let asked: string[]

beforeEach(() => {
  openTestChat()
  asked = []
  history = Array.from({ length: 120 }, (_, at) => said({ id: at + 1, enc: 1, text: at % 40 ? 'چیزی' : 'كتاب' }))
  offer({
    e2eeDecryptMessages: async messages => {
      for (const message of messages as Message[]) Object.assign(message, { _enc: true, _dec: true })
      return messages
    },
  })
  vi.stubGlobal('fetch', async (address: string) => {
    asked.push(address)
    const before = Number(new URL(address, 'http://vesk').searchParams.get('before')) || Infinity
    return Response.json({ messages: history.filter(({ id }) => id < before).slice(-50) })
  })
})

const ids = (found: Message[]): number[] => found.map(({ id }) => id)

test('a search reads the history backwards to its beginning, each message once, and tells nobody the words', async () => {
  await learned(5, { from: 81, to: 120, list: history.slice(80) })
  const search = newDeviceSearch()
  expect(ids(await deviceSearchPages(S.activeChat!, 'کتاب', search, 0)), 'what is at hand needs no server').toEqual([
    81,
  ])
  expect(asked).toEqual([])
  expect(ids(await deviceSearchPages(S.activeChat!, 'کتاب', search, 1))).toEqual([41])
  expect(search.done).toBe(false)
  expect(ids(await deviceSearchPages(S.activeChat!, 'کتاب', search))).toEqual([1])
  expect([search.done, asked.length]).toEqual([true, 2])
  expect(decodeURIComponent(asked.join())).not.toMatch(/[کك]تاب/)
})

test('without the server what the device keeps is searched, once; the rest follows when it answers again', async () => {
  S.activeChat = { ...S.activeChat!, id: 6 }
  await learned(6, { from: 31, to: 90, list: history.slice(30, 90) })
  const answering = fetch
  vi.stubGlobal('fetch', async () => {
    throw new TypeError('unreached')
  })
  const search = newDeviceSearch()
  expect(ids(await deviceSearchPages(S.activeChat, 'کتاب', search))).toEqual([41, 81])
  expect(await deviceSearchPages(S.activeChat, 'کتاب', search)).toEqual([])
  vi.stubGlobal('fetch', answering)
  expect(ids(await deviceSearchPages(S.activeChat, 'کتاب', search))).toEqual([1])
})

test('it goes on until it finds something, has loaded much or its user ends it, and then from where it was', async () => {
  S.activeChat = { ...S.activeChat!, id: 7 }
  history = Array.from({ length: 1700 }, (_, at) => said({ id: at + 1, chat_id: 7, text: at ? 'چیزی' : 'کتاب' }))
  const search = newDeviceSearch()
  const ended = await deviceSearchPages(S.activeChat, 'کتاب', search, 1, () => {
    if (asked.length === 8) search.halted = true
  })
  expect([ended, search.seen.size, search.done]).toEqual([[], 450, false])
  expect(await deviceSearchPages(S.activeChat, 'کتاب', search)).toEqual([])
  expect([search.seen.size, search.halted]).toEqual([1450, true])
  expect(ids(await deviceSearchPages(S.activeChat, 'کتاب', search, 1))).toEqual([1])
  expect([search.seen.size, asked.length]).toEqual([1700, 34])
})

test('while the chat is still catching up the end that it lacks is searched too', async () => {
  S.activeChat = { ...S.activeChat!, id: 8 }
  S.socket = { connected: true } as typeof S.socket
  await learned(8, { from: 0, to: 80, list: history.slice(0, 80) })
  expect(ids(await deviceSearchPages(S.activeChat, 'کتاب', newDeviceSearch()))).toEqual([1, 41, 81])
  expect(asked).toHaveLength(1)
})
