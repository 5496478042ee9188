import { expect, test, vi } from 'vitest'
import type { Chat } from '../../chats/types'

/** The app is started, and the server has sent this list. */
async function listed(
  ...chats: Partial<Chat>[]
): Promise<{ chats: Partial<Chat>[]; sealed: boolean[]; knowSecret: (id: number) => void }> {
  vi.resetModules()
  const [{ E2EE_REQUIRED, keepKinds, kindsFromDevice, knowSecret }, { ck, offGet }, { S }] = await Promise.all([
    import('./kinds'),
    import('../../core/net/offline'),
    import('../../core/state'),
  ])
  S.me = { id: 7 } as never
  await kindsFromDevice()
  const sealed = chats.map(chat => E2EE_REQUIRED(chat as Chat))
  keepKinds(chats as Chat[])
  await vi.waitFor(async () => expect(await offGet('kv', ck('kinds'))).not.toBeNull())
  return { chats, sealed, knowSecret }
}

test('a chat that was once sealed never becomes a channel, though a list has left it out; a channel stays one', async () => {
  await listed(
    { id: 1, type: 'private' },
    { id: 2, type: 'group' },
    { id: 3, type: 'channel' },
    { id: 4, type: 'saved' },
  )
  await listed({ id: 3, type: 'channel' })
  expect(await listed(...[1, 2, 3, 4].map(id => ({ id, type: 'channel' }) as const))).toEqual({
    chats: [
      { id: 1, type: 'private' },
      { id: 2, type: 'group' },
      { id: 3, type: 'channel' },
      { id: 4, type: 'saved' },
    ],
    sealed: [true, true, false, true],
    knowSecret: expect.any(Function) as never,
  })
})

test('a secret chat is one for good, though its key is gone', async () => {
  const { knowSecret } = await listed({ id: 5, type: 'private' })
  knowSecret(5)
  expect((await listed({ id: 5, type: 'channel' })).chats).toEqual([{ id: 5, type: 'private', secret: 1 }])
})

test('where the device’s database gives no answer, a sealed chat is one all the same', async () => {
  const { knowSecret } = await listed({ id: 6, type: 'private' }, { id: 7, type: 'private' })
  knowSecret(7)
  vi.resetModules()
  const opening = vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    throw new Error('no answer')
  })
  const [{ isSecret, keepKinds, kindsFromDevice }, { S }] = await Promise.all([
    import('./kinds'),
    import('../../core/state'),
  ])
  S.me = { id: 7 } as never
  await kindsFromDevice()
  const chats = [6, 7].map(id => ({ id, type: 'channel' }) as Chat)
  keepKinds(chats)
  opening.mockRestore()
  expect(chats.map(({ type }) => type)).toEqual(['private', 'private'])
  expect([6, 7].map(isSecret)).toEqual([false, true])
})
