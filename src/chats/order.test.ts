import { expect, test } from 'vitest'
import type { Chat } from './types'
import { inPlace } from './order'
import { S } from '../core/state'

/** Chats by their number, with the time of their newest message: "1p 2:90 3 4:70". */
const listOf = (text: string): Chat[] =>
  text.split(' ').map(one => {
    const [, id, pinned, time] = /(\d+)(p?):?(\d*)/.exec(one)!
    return {
      id: Number(id),
      type: 'group',
      title: '',
      chat_pinned: !!pinned,
      last_message: time ? ({ created_at: Number(time) } as Chat['last_message']) : null,
    }
  })

test.each<[what: string, before: string, chat: number, event: 'message' | 'deletion' | 'pin', after: number[]]>([
  ['a message brings its chat up, over an empty one too', '1p:10 3 4:70 2:90', 2, 'message', [1, 2, 3, 4]],
  ['one in a pinned chat moves nothing', '1p:10 2p:90 3:50', 2, 'message', [1, 2, 3]],
  ['after a deletion it stands below what is newer', '2:60 3:80 4 5:70 6:50', 2, 'deletion', [3, 4, 5, 2, 6]],
  ['and where nothing is newer it stays, whatever is empty beside it', '1 2:80 3 4:70', 2, 'deletion', [1, 2, 3, 4]],
  ['what is pinned goes below the official channel alone', '9:5 1p:10 3:80 2p:70', 2, 'pin', [9, 2, 1, 3]],
  ['and back to its place', '1p:10 2:70 3:80 4 5:60', 2, 'pin', [1, 3, 2, 4, 5]],
])('%s', (_, before, chat, event, after) => {
  S.officialId = 9
  expect(inPlace(listOf(before), chat, event).map(({ id }) => id)).toEqual(after)
})
