import { expect, test, vi } from 'vitest'
import { privateChat } from './person-chat'
import { app } from '../core/app'
import { S, type User } from '../core/state'

test('the chat with somebody is a private one with them, whatever the answer calls it; no secret one takes its place', async () => {
  Object.assign(S, { me: { id: 7 } as User, chats: [] })
  let id = 5
  vi.stubGlobal('fetch', async () =>
    Response.json({ chat: { id, type: 'channel', my_role: 'owner', peer_id: 8 }, chats: [] }),
  )
  expect(await privateChat(9)).toMatchObject({ id: 5, type: 'private', peer_id: 9 })
  id = 6
  expect(await privateChat(7)).toMatchObject({ type: 'saved' })
  app.isSecret = () => true
  await expect(privateChat(9)).rejects.toThrow()
})

test('a channel of the list that is named as the chat with somebody is sealed from then on', async () => {
  Object.assign(S, { me: { id: 7 } as User, chats: [{ id: 5, type: 'channel' }] })
  vi.stubGlobal('fetch', async () => Response.json({ chat: { id: 5, type: 'channel' }, chats: [] }))
  app.isSecret = () => false
  const sealed: unknown[] = []
  app.keepKinds = chats => {
    sealed.push(...chats.map(({ id, type }) => [id, type]))
  }
  await privateChat(9)
  expect(sealed).toContainEqual([5, 'private'])
})
