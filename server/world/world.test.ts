// @vitest-environment node
import { expect, test } from 'vitest'
import { decryptFileBytes } from '../../src/accounts/sealing/file-seal'
import { KG } from '../../src/accounts/keys/key-guard'
import { importPrivate, openSealedText } from '../../src/core/pure/open-sealed'
import type { Chat } from '../../src/chats/types'
import type { Message } from '../../src/conversation/types'
import { byUsername } from '../accounts/accounts'
import '../chats'
import { ask, origin, restart, trialServer, type Newcomer } from '../ground/trial'
import { DEMO_PASSWORD, populate } from './world'

trialServer()

test("Sara's password opens every message and file of the demo world, which the server itself can't read", async () => {
  await populate()
  // A second start finds the world as it is.
  await restart()
  await populate()

  const sara = (await ask<Newcomer>('POST /login', { body: { username: 'sara', password: DEMO_PASSWORD } })).body
  const get = async <T>(path: string): Promise<T> => (await ask<T>(`GET ${path}`, { as: sara })).body
  const { kek } = await KG.fromPassword(DEMO_PASSWORD, (await get<{ salt: string }>('/auth/params?u=sara')).salt)
  const key = await importPrivate(await KG.unwrap(kek, (await get<{ priv_v2: string }>('/e2ee/me')).priv_v2))

  const { chats } = await get<{ chats: Chat[] }>('/chats')
  expect(new Set(chats.map(chat => chat.type))).toEqual(new Set(['private', 'group', 'channel', 'saved']))
  const kinds = new Set<string>()
  let words = ''
  for (const chat of chats) {
    for (const message of (await get<{ messages: Message[] }>(`/chats/${chat.id}/messages`)).messages) {
      kinds.add(message.type)
      if (!message.enc) continue
      const text = await openSealedText(message.text, message.enc_key!, key)
      if (message.type === 'text') words += text
      if (!message.file_path) continue
      const { fk, fiv, name } = JSON.parse(text) as Record<string, string>
      const file = await fetch(origin() + message.file_path, { headers: { Authorization: `Bearer ${sara.token}` } })
      expect(await decryptFileBytes(await file.arrayBuffer(), fk!, fiv!), name).toHaveLength(message.file_size! - 16)
    }
  }
  expect([...kinds].sort()).toEqual([
    'call',
    'contact',
    'file',
    'image',
    'location',
    'poll',
    'service',
    'sticker',
    'text',
    'video',
    'videonote',
    'voice',
  ])
  expect(words).toContain('دلتنگی')
  expect(JSON.stringify((await ask('GET /_control/records')).body)).not.toContain('دلتنگی')
})

test('the server starts also when somebody of the demo world has another name or is gone', async () => {
  for (const [name, days] of [
    ['admin', 0],
    ['alex', 2],
  ] as const) {
    byUsername(name)!.username = 'other'
    await ask('POST /_control/clock', { body: { ms: days * 86_400_000 } })
    await populate()
    byUsername('other')!.username = name
  }
})
