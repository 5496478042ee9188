import { beforeEach, expect, test } from 'vitest'
import { nodes } from '../../core/markup'
import { S } from '../../core/state'
import type { Message } from '../types'
import { albumRun, albumSizes, neighboursOf, runPlace } from './runs'
import { ME, openTestChat, said } from './rows.fixture'
import { threadMarkup } from './thread-markup'

beforeEach(() => openTestChat())

const noon = new Date(2026, 5, 1, 12).getTime() / 1000
const at = (seconds: number, fields: Partial<Message> = {}): Message => said({ created_at: noon + seconds, ...fields })
const picture = (seconds: number, fields: Partial<Message> = {}): Message =>
  at(seconds, { type: 'image', text: '', file_path: '/uploads/a.jpg', ...fields })

test('a run ends with another sender, a call, six minutes or midnight', () => {
  const thread = [
    at(0),
    at(10),
    at(20),
    at(380),
    at(390, { sender_id: ME }),
    at(400, { type: 'call', text: 'voice' }),
    at(12 * 3600 - 5),
    at(12 * 3600 + 5),
  ]
  expect(thread.map((message, place) => runPlace(message, neighboursOf(thread, place)))).toEqual([
    'first',
    'mid',
    'last',
    'single',
    'single',
    'single',
    'single',
    'single',
  ])
})

test('pictures sent together form albums of at most ten', () => {
  const three = [picture(0), picture(20), picture(40), picture(80)]
  expect(albumRun(three, 0)).toBe(3)
  expect(
    albumRun(
      Array.from({ length: 12 }, (_, nth) => picture(nth * 5)),
      0,
    ),
  ).toBe(10)
  for (const alone of [
    { text: 'کپشن' },
    { view_ttl: -1 },
    { reply_to: 3 },
    { file_path: '/gifs/heart.svg' },
    { pending: true, failed: 'نشد' },
  ]) {
    expect(albumRun([picture(0), picture(5, alone)], 0)).toBe(1)
  }
  const short = { full: 'F', half: 'h', third: 't' }
  expect(
    [2, 3, 4, 5, 6, 7, 8, 9, 10].map(count =>
      albumSizes(count)
        .map(size => short[size])
        .join(''),
    ),
  ).toEqual(['hh', 'Fhh', 'hhhh', 'ttthh', 'tttttt', 'ttthhhh', 'tttttthh', 'ttttttttt', 'tttttthhhh'])
})

test('the unread line never cuts an album and passes over own messages', () => {
  const thread = [
    at(0),
    at(5, { sender_id: ME }),
    picture(400, { sender_id: ME }),
    picture(800),
    picture(805),
    at(86_400),
  ]
  S.unreadFrom = thread[0]!.id
  S.messages = thread
  const blocks = [...nodes(threadMarkup(thread)).children].map(({ id, classList }) =>
    id.startsWith('msg') ? 'row' : id || classList[0],
  )
  expect(blocks).toEqual(['day-line', 'row', 'row', 'row', 'unreadSep', 'album', 'day-line', 'row'])
})
