import { beforeEach, expect, test, vi } from 'vitest'
import type { Message } from './types'
import { deviceSearchPages, newDeviceSearch } from './device-search'
import { forgetMessages, rememberTail } from './copies'
import { openTestChat, said } from './rows/rows.fixture'
import { offer } from '../core/app'
import { threadPut } from '../core/net/copies'
import { S } from '../core/state'

/** What the server has: sealed, oldest first. */
let history: Message[]
let asked: string[]

beforeEach(() => {
  openTestChat()
  asked = []
  S.msgCache = new Map()
  history = Array.from({ length: 120 }, (_, at) => said({ id: at + 1, enc: 1, text: at % 40 ? 'چیزی' : 'كتاب' }))
  offer({
    e2eeDecryptMessages: async messages => {
      for (const message of messages as Message[]) Object.assign(message, { _enc: true, _dec: true })
      return messages
    },
  })
  vi.stubGlobal('fetch', async (address: string) => {
    asked.push(address)
    const before = Number(new URL(address, 'http://vesk').searchParams.get('before'))
    return Response.json({ messages: history.filter(({ id }) => id < before).slice(-50) })
  })
})

const ids = (found: Message[]): number[] => found.map(({ id }) => id)

test('a search reads the history backwards to its beginning, each message once, and tells nobody the words', async () => {
  S.messages = history.slice(80).map(message => ({ ...message, _dec: true }))
  const search = newDeviceSearch()
  expect(ids(await deviceSearchPages(S.activeChat!, 'کتاب', search, 0)), 'what is at hand needs no server').toEqual([81])
  expect(asked).toEqual([])
  expect(ids(await deviceSearchPages(S.activeChat!, 'کتاب', search, 2))).toEqual([41])
  expect(search.done).toBe(false)
  expect(ids(await deviceSearchPages(S.activeChat!, 'کتاب', search))).toEqual([1])
  expect([search.done, asked.length]).toEqual([true, 3])
  expect(decodeURIComponent(asked.join())).not.toMatch(/[کك]تاب/)
})

test('without the server the stored copy is searched, once; what was deleted is in no copy', async () => {
  await threadPut(5, history.slice(30, 90))
  rememberTail(5, [{ ...history[80]!, _dec: true }])
  await forgetMessages([81], 5)
  vi.stubGlobal('fetch', async () => { throw new TypeError('unreached') })
  const search = newDeviceSearch()
  expect(ids(await deviceSearchPages(S.activeChat!, 'کتاب', search))).toEqual([41])
  expect(search.offline).toBe(true)
  expect(await deviceSearchPages(S.activeChat!, 'کتاب', search)).toEqual([])
})
