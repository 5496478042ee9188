import { expect, test, vi } from 'vitest'
import './close-friends'
import { steps } from '../steps'
import { $ } from '../../core/dom'
import { S, type User } from '../../core/state'

test('who was taken off the list on another device while it stood open here stays off it', async () => {
  S.me = { id: 3 } as User
  S.chats = []
  let stored = [4, 5]
  vi.stubGlobal('fetch', async (_: string, { body }: { body?: string }) => {
    if (body) stored = (JSON.parse(body) as { ids: number[] }).ids
    return Response.json({ users: stored.map(id => ({ id, display_name: `no${id}` })) })
  })
  const done = vi.fn()
  await steps.closeFriendsSheet(done)
  $('[data-id="5"]')!.click()
  stored = [5, 6]
  $('.story-form')!.dispatchEvent(new Event('submit', { cancelable: true }))
  await vi.waitFor(() => expect(done).toHaveBeenCalledWith(1))
  expect(stored).toEqual([6])
})
