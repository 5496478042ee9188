import { expect, test, vi } from 'vitest'
import { dropDeleted } from './deleted-meanwhile'
import type { Message } from '../types'
import { offer } from '../../core/app'
import { offPut } from '../../core/net/offline'
import { S, type User } from '../../core/state'

test('what the server no longer has leaves the device; what lies in a gap or has come since isn’t judged', async () => {
  S.me = { id: 1 } as User
  const list = [2, 3, 4, 9, 12, 13].map(id => ({ id, chat_id: 7 }) as Message)
  const there = new Set([2, 4, 5, 9, 12])
  await offPut('msgs', 7, {
    uid: 1,
    list,
    whole: [
      [0, 4],
      [12, 13],
    ],
  })
  await offPut('msgs', 8, { uid: 2, list, whole: [[0, 4]] })
  vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) => {
    const { kept } = JSON.parse(body) as { kept: { chat_id: number; from: number; to: number; count: number }[] }
    return Response.json({
      differ: kept
        .map(range => ({ ...range, ids: [...there].filter(id => id >= range.from && id <= range.to) }))
        .filter(({ ids, count }) => ids.length !== count),
    })
  })
  const purged: unknown[] = []
  offer({
    purgeMessages: async (...gone) => {
      purged.push(gone)
    },
  })
  await dropDeleted()
  expect(purged).toEqual([
    [7, [3]],
    [7, [13]],
  ])
})

test('a phone that keeps more than the server compares at once asks in several goes', async () => {
  const list = Array.from({ length: 1200 }, (_, at) => ({ id: 2 * at + 1, chat_id: 9 }) as Message)
  await offPut('msgs', 9, { uid: 1, list, whole: list.map(({ id }) => [id, id]) })
  const sizes: number[] = []
  vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) => {
    sizes.push((JSON.parse(body) as { kept: object[] }).kept.length)
    return Response.json({ differ: [] })
  })
  await dropDeleted()
  expect([sizes.length, Math.max(...sizes)]).toEqual([2, 1000])
})
