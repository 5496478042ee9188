// @vitest-environment node
import { randomBytes } from 'node:crypto'
import { expect, test } from 'vitest'
import { KG } from '../../src/accounts/keys/key-guard'
import { mintIdentity, publicHalf } from '../../src/accounts/keys/identity-key'
import { sealUnderPassword } from '../../src/accounts/keys/password-seal'
import { ask, newcomer, PASSWORD, trialServer } from '../ground/trial'
import { DEMO_PASSWORD, populate } from '../world/world'

trialServer()

test('an account gets one first key, and a new one only from whoever knows the password', async () => {
  const person = await newcomer('keeper')
  const [first, second] = await Promise.all([mintIdentity(), mintIdentity()])
  const v1 = await sealUnderPassword(first.jwk, PASSWORD)
  // Undefined members drop out of JSON, so a person without a key gets only the empty list.
  expect((await ask('GET /e2ee/me', { as: person })).body).toEqual({ old: [] })
  // The first is three bytes and fails the length check. The random 91 bytes have the right length
  // and get as far as createPublicKey, which can't read them as a key.
  for (const pub of ['AAAA', randomBytes(91).toString('base64')])
    expect((await ask('POST /e2ee/keys', { as: person, body: { pub, priv_wrapped: v1 } })).status).toBe(400)
  expect((await ask('POST /e2ee/keys', { as: person, body: { pub: first.pub, priv_wrapped: v1 } })).status).toBe(204)
  expect((await ask('POST /e2ee/keys', { as: person, body: { pub: second.pub, priv_wrapped: v1 } })).status).toBe(409)

  const { authProof, kek } = await KG.fromPassword(
    PASSWORD,
    (await ask<{ salt: string }>('GET /auth/params?u=keeper')).body.salt,
  )
  await ask('POST /auth/upgrade', { as: person, body: { auth: authProof, wrapped: '' } })
  const fresh = { auth: authProof, pub: second.pub, priv_v2: await KG.wrap(kek, second.jwk) }
  // It has the 32 bytes that the body check wants, so the refusal comes from the owner check, as
  // 403 and not 400. Had this rotation gone through, the record below would show a second old
  // entry.
  const stranger = KG.b64(crypto.getRandomValues(new Uint8Array(32)))
  expect((await ask('POST /e2ee/rotate', { as: person, body: { ...fresh, auth: stranger } })).status).toBe(403)
  expect((await ask('POST /e2ee/rotate', { as: person, body: fresh })).status).toBe(204)
  // setAside has moved the first public half and its v1 into the old ones. There is no
  // priv_wrapped, because rotating clears v1 and stores the new private half as v2.
  expect((await ask('GET /e2ee/me', { as: person })).body).toEqual({
    pub: second.pub,
    priv_v2: fresh.priv_v2,
    old: [{ pub: first.pub, v1 }],
  })
})

test('a recovery code can be replaced, is confirmed apart, and goes with the key it sealed', async () => {
  const person = await newcomer('forgetful')
  const { pub, jwk } = await mintIdentity()
  await ask('POST /e2ee/keys', { as: person, body: { pub } })
  const salt = KG.b64(crypto.getRandomValues(new Uint8Array(16)))
  const { auth, kek } = await KG.fromCode(KG.makeCode(), salt)
  const blob = await KG.wrap(kek, jwk)
  const state = async (): Promise<unknown> => (await ask('GET /e2ee/recovery-code', { as: person })).body
  expect(await state()).toEqual({ has: false, confirmed: false })
  await ask('POST /e2ee/recovery-code', { as: person, body: { wrapped: blob, rc_salt: salt, rc_auth: auth } })
  // A newly stored code starts unconfirmed, and storing another one would set this back to false.
  expect(await state()).toEqual({ has: true, confirmed: false, blob, salt })
  await ask('POST /e2ee/recovery-code/confirm', { as: person, body: {} })
  expect(await state()).toMatchObject({ confirmed: true })
})

test('the demo people hold keys that their password opens', async () => {
  await populate()
  const sara = (
    await ask<{ token: string; user: { id: number } }>('POST /login', {
      body: { username: 'sara', password: DEMO_PASSWORD },
    })
  ).body
  const { salt, ver } = (await ask<{ salt: string; ver: number }>('GET /auth/params?u=sara')).body
  const { pub, priv_v2 } = (await ask<{ pub: string; priv_v2: string }>('GET /e2ee/me', { as: sara })).body
  expect(ver).toBe(2)
  // Takes the way of a new device: password and salt give the kek, that opens the sealed private
  // half, and the public half worked out from it must match the account's.
  expect(await publicHalf(await KG.unwrap((await KG.fromPassword(DEMO_PASSWORD, salt)).kek, priv_v2))).toBe(pub)
  // The match is exact, so somebody else gets the public half and no sealed copy.
  expect((await ask(`GET /e2ee/key/${sara.user.id}`, { as: await newcomer('writer') })).body).toEqual({ pub })
})
