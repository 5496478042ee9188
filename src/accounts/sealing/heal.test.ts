import { beforeEach, expect, test } from 'vitest'
import { S } from '../../core/state'
import { me } from '../chat.fixture'
import { E2EE } from '../keys/e2ee'
import { e2eeHeal } from './heal'
import { fakeServer } from '../keys/server.fixture'
import vectors from '../keys/vectors.json'

const { identity, message } = vectors

beforeEach(async () => {
  await E2EE.adoptPriv(identity.jwk, identity.pub, me.id)
  Object.assign(S, { me, e2eeReady: true })
})

test('recent messages are sealed again for a reader’s new key, page by page; old and foreign ones are not', async () => {
  const reader = await E2EE.mintIdentity()
  const now = Date.now() / 1000
  const item = { message_id: 1, user_id: 9, pub: reader.pub, own: message.payload, created_at: now }
  const others = [{ ...item, created_at: now - 4 * 86_400 }, { ...item, created_at: undefined }, { ...item, own: '{}' }, { ...item, pub: undefined }]
  const pages = [[...others, ...Array.from({ length: 196 }, () => item)], [item]]
  const asked = fakeServer({ '/e2ee/retry': () => ({ items: pages.shift() ?? [] }), '/e2ee/rewrap': {} })
  await Promise.all([e2eeHeal(), e2eeHeal()])

  expect(asked.map(({ path }) => path)).toEqual(['/e2ee/retry', '/e2ee/rewrap', '/e2ee/retry', '/e2ee/rewrap'])
  const items = asked[1]!.body.items as { payload: string; kid: string }[]
  expect([items.length, items[0]!.kid]).toEqual([196, await E2EE.kidOf(reader.pub)])
  await E2EE.adoptPriv(reader.jwk, reader.pub, 9)
  expect(await E2EE.decrypt(message.body, items[0]!.payload)).toBe(message.text)
})
