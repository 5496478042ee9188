import { expect, test } from 'vitest'
import type { Message } from './types'
import { changed } from './arrived'
import { learned } from './history/device'
import { openTestChat, said } from './rows/rows.fixture'
import { searchHeld } from './search-held'
import type { FoundMessage } from '../chats/types'
import { offer } from '../core/app'
import { S } from '../core/state'

test('all that the device holds is searched, the newest first, and opened once; what is gone isn’t found', async () => {
  openTestChat()
  let opened = 0
  offer({
    openedLast: chat => chat.last_message,
    e2eeDecryptMessages: async messages => {
      for (const message of messages as Message[]) Object.assign(message, { _dec: true, text: message.text.slice(1) })
      opened += (messages as Message[]).length
      return messages
    },
  })
  const find = async (query: string): Promise<number[]> => {
    let found: FoundMessage[] = []
    await searchHeld(query, { over: false }, now => {
      found = now
    })
    return found.map(({ id }) => id)
  }
  const texts = (chat: number, from: number, count: number, fields: Partial<Message> = {}): Message[] =>
    Array.from({ length: count }, (_, at) =>
      said({ id: from + at, chat_id: chat, enc: 1, text: `*${at ? 'چیزی' : 'كتاب'}`, ...fields }),
    )
  const lists = [texts(11, 100, 300), texts(12, 500, 3), texts(13, 600, 40, { text: '*شلوغ' })]
  S.chats = lists.map(list => ({
    id: list[0]!.chat_id,
    type: 'private',
    title: '',
    last_message: list.at(-1)!,
  }))
  for (const list of lists) await learned(list[0]!.chat_id, { from: 0, to: list.at(-1)!.id, list })
  // Never opened, and known from the list only.
  S.chats.push({ id: 14, type: 'group', title: '', last_message: said({ id: 900, chat_id: 14, text: 'کتابخانه' }) })

  expect(await find('شلوغ'), 'no other chat can have newer ones').toEqual(
    Array.from({ length: 30 }, (_, at) => 639 - at),
  )
  expect(opened).toBe(40)
  expect(await find('کتاب')).toEqual([900, 500, 100])
  expect([await find('چیزی'), opened]).toEqual([expect.arrayContaining([502, 399]), 343])
  await changed(12, message => (message.id === 500 ? null : message))
  expect(await find('کتاب')).toEqual([900, 100])
})
