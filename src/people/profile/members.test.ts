import { expect, test } from 'vitest'
import { S } from '../../core/state'
import type { Member } from '../types'
import { sortedMembers } from './members'

test('the owner leads, then admins; within a rank who is here now, then who was here last', () => {
  S.onlineSet = new Set([5, 7])
  const members = [
    [1, 'member', 90],
    [2, 'admin', 10],
    [3, 'member', undefined],
    [4, 'owner', 1],
    [5, 'member', 5],
    [6, 'member', 95],
    [7, 'admin', 2],
  ] as const
  const sorted = sortedMembers(
    members.map(([id, member_role, last_seen]) => ({ id, member_role, last_seen }) as Member),
  )
  expect(sorted.map(({ id }) => id)).toEqual([4, 7, 2, 5, 6, 1, 3])
})
