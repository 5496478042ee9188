import { createDecipheriv, createECDH } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import { E2EE } from '../keys/e2ee'
import vectors from '../keys/vectors.json'
import type { SealedEnvelope } from '../types'

const { identity, message, file } = vectors

beforeEach(async () => {
  localStorage.clear()
  await E2EE.reset()
})

/** Opens an envelope the way another client does, without the platform's cryptography. */
function openElsewhere({ body, keys }: SealedEnvelope, reader: JsonWebKey): string {
  const opened = (key: Buffer, iv: string, sealed: string): Buffer => {
    const bytes = Buffer.from(sealed, 'base64')
    const opening = createDecipheriv('aes-256-gcm', key, Buffer.from(iv, 'base64')).setAuthTag(bytes.subarray(-16))
    return Buffer.concat([opening.update(bytes.subarray(0, -16)), opening.final()])
  }
  const { eph, iv, wk } = JSON.parse(keys[0]!.payload) as { eph: string; iv: string; wk: string }
  const exchange = createECDH('prime256v1')
  exchange.setPrivateKey(Buffer.from(reader.d!, 'base64url'))
  const contentKey = opened(exchange.computeSecret(Buffer.from(eph, 'base64').subarray(-65)), iv, wk)
  const sealed = JSON.parse(body) as { iv: string; ct: string }
  return opened(contentKey, sealed.iv, sealed.ct).toString()
}

test('a message sealed by another client opens, its key as text or parsed', async () => {
  await E2EE.adoptPriv(identity.jwk, identity.pub, 7)
  expect(await E2EE.decrypt(message.body, message.payload)).toBe(message.text)
  expect(await E2EE.decrypt(message.body, JSON.parse(message.payload) as never)).toBe(message.text)
})

test.each([message.text, ''])('%j sealed here opens elsewhere', async text => {
  const pubKey = (await E2EE.importPubKey(identity.pub))!
  const sealed = await E2EE.encryptFor(text, [{ userId: 7, pubKey }])
  expect(openElsewhere(sealed, identity.jwk)).toBe(text)
  expect(sealed.body).toHaveLength(33 + 4 * Math.ceil((Buffer.byteLength(text) + 16) / 3))
})

test('every reader gets an own key in the given order, named by its kid where known', async () => {
  const [ann, ben, cid] = await Promise.all([E2EE.mintIdentity(), E2EE.mintIdentity(), E2EE.mintIdentity()])
  const readers = await Promise.all(
    [ann, ben, cid].map(async ({ pub }, i) => ({ userId: i + 1, pubKey: (await E2EE.importPubKey(pub))! })),
  )
  const { body, keys } = await E2EE.encryptFor('سلام', [{ ...readers[0]!, kid: 'own' }, ...readers.slice(1)])
  expect(keys.map(key => [key.user_id, key.kid])).toEqual([
    [1, 'own'],
    [2, undefined],
    [3, undefined],
  ])
  expect('kid' in keys[2]!).toBe(false)
  await E2EE.adoptPriv(cid.jwk, cid.pub, 3)
  expect(await E2EE.decrypt(body, keys[2]!.payload)).toBe('سلام')
  await expect(E2EE.decrypt(body, keys[0]!.payload)).rejects.toThrow()
})

test('a content key sealed again opens the unchanged message for its new reader', async () => {
  await E2EE.adoptPriv(identity.jwk, identity.pub, 7)
  const reader = await E2EE.mintIdentity()
  const { payload, kid } = await E2EE.rewrapFor(message.payload, reader.pub)
  expect(kid).toBe(await E2EE.kidOf(reader.pub))
  expect(openElsewhere({ body: message.body, keys: [{ user_id: 8, payload }] }, reader.jwk)).toBe(message.text)
})

test('a device opens with older keys while the current one is locked, and says when it has none', async () => {
  await expect(E2EE.decrypt(message.body, message.payload)).rejects.toThrow('no-key')
  await E2EE.addOld(identity.jwk, 7)
  expect([E2EE.ready(), E2EE.hasOld()]).toEqual([false, true])
  expect(await E2EE.decrypt(message.body, message.payload)).toBe(message.text)
})

test('files open in both directions, and a changed byte is noticed', async () => {
  const plain = new Uint8Array(Buffer.from(file.plain, 'base64'))
  const cipher = new Uint8Array(Buffer.from(file.cipher, 'base64'))
  expect(await E2EE.decryptFileBytes(cipher, file.fk, file.fiv)).toEqual(plain)
  const sealed = await E2EE.encryptFileBytes(plain)
  expect(sealed.cipher).toHaveLength(plain.length + 16)
  expect(await E2EE.decryptFileBytes(sealed.cipher, sealed.fk, sealed.fiv)).toEqual(plain)
  cipher[3]! ^= 1
  await expect(E2EE.decryptFileBytes(cipher, file.fk, file.fiv)).rejects.toThrow()
})

test('a public key has the name that the server gives it', async () => {
  expect(await E2EE.kidOf(identity.pub)).toBe(identity.kid)
  expect(await E2EE.importPubKey('nonsense')).toBeNull()
})
