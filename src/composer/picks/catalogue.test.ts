import { expect, test } from 'vitest'
import type { Message } from '../../conversation/types'
import { S, type User } from '../../core/state'
import { recentGet, recentPush, ST_RECENT_KEY as KEY } from './catalogue'
import { isGifMsg } from './gif-message'

test('the latest picks: newest first, each once, 24 at most, nothing that leads elsewhere, and nobody else’s', () => {
  S.me = { id: 1 } as User
  for (const stored of ['{', '{"a":1}', '["https://a.example/x.gif","blob:x",7]']) {
    localStorage.setItem(`recent:1:${KEY}`, stored)
    expect(recentGet(KEY)).toEqual([])
  }
  for (let at = 0; at < 30; at++) recentPush(KEY, `/uploads/${at}.png`)
  recentPush(KEY, '/uploads/20.png')
  expect([recentGet(KEY).slice(0, 3), recentGet(KEY).length]).toEqual([
    ['/uploads/20.png', '/uploads/29.png', '/uploads/28.png'],
    24,
  ])
  S.me = { id: 2 } as User
  expect(recentGet(KEY)).toEqual([])
})

test.each<[boolean, Partial<Message>]>([
  [true, { file_path: '/uploads/a.GIF' }],
  [true, { file_path: 'blob:x', _cipherFile: '/uploads/a', file_name: 'cat.gif' }],
  [false, { file_path: '/uploads/a.gif', view_ttl: -1 }],
  [false, { file_path: '/uploads/a.png' }],
  [false, { type: 'file', file_path: '/uploads/a.gif' }],
])('can be kept as an animated picture: %s', (kept, fields) => {
  expect(isGifMsg({ type: 'image', ...fields } as Message)).toBe(kept)
})
