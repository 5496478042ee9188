import { expect, test } from 'vitest'
import type { Held } from './device'
import type { Range } from './known'
import { gapBeforeUnread, gapsShown, show } from './shown'
import { openTestChat, said } from '../rows/rows.fixture'
import { S } from '../../core/state'

const READ = 10
test.each<[string, number[], Range[], number | undefined, [number, number] | undefined]>([
  ['all are here', [9, 10, 11, 12], [[0, 12]], 12, undefined],
  [
    'those between the read one and the newest are missing',
    [9, 10, 30, 31],
    [
      [0, 10],
      [30, 31],
    ],
    31,
    [10, 30],
  ],
  [
    'so are those after own words',
    [9, 10, -11, 30],
    [
      [0, 11],
      [30, 30],
    ],
    30,
    [11, 30],
  ],
  [
    'what comes after them is missing as well',
    [9, 10, 11, 30],
    [
      [0, 11],
      [30, 30],
    ],
    30,
    undefined,
  ],
  ['none has come yet', [9, 10], [[0, 10]], undefined, [10, Infinity]],
  ['none has come, though the link tells everything', [9, 10], [[0, 10]], 10, [10, Infinity]],
  ['there are none any more', [9, 10], [[0, 31]], 31, undefined],
  ['only the newest page is here', [30, 31], [[30, 31]], 31, [0, 30]],
])('the line of the unread stands where they begin, even while they are missing: %s', (_, ids, whole, live, gap) => {
  openTestChat()
  S.unreadFrom = READ
  S.activeChat!.last_message = said({ id: 31 })
  const records = ids.map(id => said({ id: Math.abs(id), sender_id: id < 0 ? S.me!.id : 2 }))
  show({
    chatId: 5,
    from: records[0]!.id,
    records,
    messages: records,
    whole,
    held: { live, thread: { list: records, whole } } as unknown as Held,
  })
  expect(gapBeforeUnread()).toEqual(gap)
  if (gap) expect(gapsShown()).toContainEqual(gap)
})
