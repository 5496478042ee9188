import { IDBFactory } from 'fake-indexeddb'
import { beforeEach, expect, test } from 'vitest'
import { loadPage, type Tab } from '../chat.fixture'
import { fakeServer } from '../keys/server.fixture'
import vectors from '../keys/vectors.json'
import type { Chat } from '../../chats/types'
import type { SecretChat } from '../types'

const chat = { id: 31, type: 'private', secret: 1 } as Chat
let told: SecretChat, foreign: string

/** The app is started and has the server's list. */
async function start(chats: SecretChat[]): Promise<Pick<Tab, 'S' | 'app'> & { keys: typeof import('./keys') }> {
  fakeServer({ '/secret': { chats } })
  const page = await loadPage()
  expect(await page.app.loadSecretChats(1)).toBe(true)
  return { ...page, keys: await import('./keys') }
}

beforeEach(async () => {
  globalThis.indexedDB = new IDBFactory()
  const { SECRET } = (await start([])).keys
  foreign = await SECRET.makeKeys('new:8')
  told = { id: 31, state: 'ready', ttl: 0, my_pub: await SECRET.makeKeys(31), peer_pub: vectors.identity.pub }
})

test.each([
  ['', false],
  [' that lies there from an earlier version', true],
])('the other side’s first key%s stays, whatever the server’s lists say', async (_, older) => {
  const { keys } = await start([told])
  if (older) await keys.changePair(31, pair => ({ jwk: pair!.jwk!, at: 1 }))
  await start([])
  const { S, app } = await start([{ ...told, peer_pub: foreign, state: 'pending' }])
  expect(S.secret!.get(31)).toMatchObject({ peer_pub: told.peer_pub, state: 'ready' })
  const { body } = (await app.e2eeSeal(chat, 'راز')) as { body: string }
  expect(await keys.SECRET.decrypt(31, told.peer_pub, body)).toBe('راز')
})

test('a secret chat that the server’s list leaves out is still one: nothing is written there, in no other way either', async () => {
  await start([told])
  const { S, app } = await start([])
  const offered = { id: 31, type: 'channel', my_role: 'owner' } as Chat
  app.keepKinds([offered])
  expect([offered, app.isSecret(31), S.secret!.size]).toEqual([{ ...offered, type: 'private', secret: 1 }, true, 0])
  expect([
    await app.e2eeSeal({ id: 31, type: 'channel' } as Chat, 'x'),
    document.querySelector('.toast')!.textContent,
  ]).toEqual([null, 'این چتِ مخفی دیگر نیست'])
  Object.assign(S, { socket: { connected: true } })
  expect(await app.emitSend({ chat_id: 31, cid: 'a', text: 'x' })).toEqual({ error: 'ارسال نشد' })
})
