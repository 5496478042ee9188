// @vitest-environment node
import { expect, test } from 'vitest'
import { pwHelpOpen } from '../../src/accounts/recovery/asking-device'
import { mintIdentity } from '../../src/accounts/keys/identity-key'
import { KG } from '../../src/accounts/keys/key-guard'
import { accountOf } from './accounts'
import { ask, connect, newcomer, PASSWORD, trialServer, type Answer, type Newcomer } from '../ground/trial'
import './password-help'
import './sms-reset'

trialServer()

const post = <T = Record<string, unknown>>(path: string, body: object, as?: Newcomer): Promise<Answer<T>> =>
  ask<T>(`POST ${path}`, { as, body })
const salt = async (username: string): Promise<string> =>
  (await post<{ salt: string }>('/password/recover/begin', { username })).body.salt
const proofOf = async (username: string, code: string): Promise<string> =>
  (await KG.fromCode(code, await salt(username))).auth
const enter = async (username: string, password: string): Promise<number> =>
  (await post('/login', { username, password })).status

/** Somebody with a key, its copy under the password, and a recovery code. */
async function careful(
  username: string,
): Promise<{ person: Newcomer; code: string; jwk: JsonWebKey; pub: string; blob: string }> {
  const person = await newcomer(username)
  const { pub, jwk } = await mintIdentity()
  await post('/e2ee/keys', { pub }, person)
  const { kek, authProof } = await KG.fromPassword(
    PASSWORD,
    (await ask<{ salt: string }>(`GET /auth/params?u=${username}`)).body.salt,
  )
  await post('/auth/upgrade', { auth: authProof, wrapped: await KG.wrap(kek, jwk) }, person)
  const code = KG.makeCode()
  const rc_salt = KG.b64(crypto.getRandomValues(new Uint8Array(16)))
  const halves = await KG.fromCode(code, rc_salt)
  const blob = await KG.wrap(halves.kek, jwk)
  await post('/e2ee/recovery-code', { wrapped: blob, rc_salt, rc_auth: halves.auth }, person)
  return { person, code, jwk, pub, blob }
}

interface Checked {
  kdf_salt: string
  blob?: string
  pub: string
  kind: string
}

test('the recovery code gives a new password and the key, once, and ends every other login', async () => {
  const { person, code, jwk, pub, blob } = await careful('forgot')
  const page = await connect(person)
  const cut = new Promise(resolve => page.once('disconnect', resolve))
  const given = { username: 'FORGOT', rc_auth: await proofOf('forgot', code.toLowerCase()) }
  const checked = (await post<Checked>('/password/recover/verify', given)).body
  expect(checked).toMatchObject({ blob, pub, kind: 'code' })
  // Asking changed nothing.
  expect(await enter('forgot', PASSWORD)).toBe(200)

  const { authProof, kek } = await KG.fromPassword('a new password', checked.kdf_salt)
  const last = { ...given, auth_proof: authProof, wrapped_v2: await KG.wrap(kek, jwk) }
  expect((await post('/password/recover/finish', { ...last, wrapped_v2: '' })).status).toBe(400)
  const both = await Promise.all([1, 2].map(() => post<Newcomer>('/password/recover/finish', last)))
  expect(both.map(({ status }) => status)).toEqual(expect.arrayContaining([200, 403]))
  expect(await cut).toBe('io server disconnect')
  expect((await ask('GET /sessions', { as: person })).status).toBe(401)
  expect([await enter('forgot', PASSWORD), await enter('forgot', 'a new password')]).toEqual([403, 200])
  const fresh = both.find(({ status }) => status === 200)!.body
  expect((await ask('GET /e2ee/me', { as: fresh })).body).toEqual({ pub, priv_v2: last.wrapped_v2, old: [] })
  expect((await ask('GET /e2ee/recovery-code', { as: fresh })).body).toEqual({ has: false, confirmed: false })
  expect((await post('/password/recover/verify', given)).status).toBe(403)
})

test('a wrong code and a name without an account answer alike, and guessing ends', async () => {
  const { code } = await careful('guessed')
  expect(Buffer.from(await salt('nobody'), 'base64')).toHaveLength(16)
  expect(await salt('nobody')).toBe(await salt('NOBODY'))
  const guess = async (username: string): Promise<Answer<object>> =>
    post('/password/recover/verify', { username, rc_auth: await proofOf(username, 'WRONG') })
  const [known, unknown] = [await guess('guessed'), await guess('nobody')]
  expect([known.status, known.body]).toEqual([unknown.status, unknown.body])
  await Promise.all(Array.from({ length: 9 }, () => guess('guessed')))
  const right = { username: 'guessed', rc_auth: await proofOf('guessed', code) }
  expect((await post('/password/recover/verify', right)).status).toBe(429)
  await ask('POST /_control/clock', { body: { ms: 16 * 60_000 } })
  expect((await post('/password/recover/verify', right)).status).toBe(200)
})

test('an approved request reaches the phone that asked, restores the account without its key, and works once', async () => {
  const { code: own, blob } = await careful('helped')
  const pair = await crypto.subtle.generateKey({ name: 'ECDH', namedCurve: 'P-256' }, true, ['deriveKey'])
  const dev_pub = KG.b64(await crypto.subtle.exportKey('spki', pair.publicKey))
  const ticket = 'ab'.repeat(32)
  const ticket_hash = Buffer.from(await crypto.subtle.digest('SHA-256', Buffer.from(ticket))).toString('hex')
  const asked = { phone: '0912', note: '' }
  const state = async (): Promise<Record<string, string>> =>
    (await post<Record<string, string>>('/password/help/status', { ticket })).body
  expect(await state()).toEqual({ status: 'unknown' })
  expect((await post('/password/help', { ...asked, username: 'nobody' })).status).toBe(204)
  // The second time because nobody has answered for a week.
  for (let time = 0; time < 2; time++) {
    expect((await post('/password/help', { ...asked, username: 'helped', dev_pub, ticket_hash })).status).toBe(204)
    await post('/_control/clock', { ms: 8 * 86_400_000 })
  }
  expect((await post('/_control/password-help', { username: 'nobody', approve: true })).status).toBe(404)
  expect((await post('/_control/password-help', { username: 'helped', approve: true })).body).toMatchObject({
    delivered: true,
  })
  expect((await post('/_control/password-help', { username: 'helped', approve: true })).status).toBe(404)

  const { status, box, username } = await state()
  expect([status, username]).toEqual(['done', 'helped'])
  const code = (await pwHelpOpen(await crypto.subtle.exportKey('jwk', pair.privateKey), box!))!
  expect(JSON.stringify((await ask('GET /_control/records')).body)).not.toContain(code)
  const given = { username: 'helped', rc_auth: await proofOf('helped', code) }
  const checked = (await post<Checked>('/password/recover/verify', given)).body
  expect([checked.kind, checked.blob]).toEqual(['admin', undefined])
  const { authProof } = await KG.fromPassword('a new password', checked.kdf_salt)
  const back = await post<Newcomer>('/password/recover/finish', { ...given, auth_proof: authProof, wrapped_v2: '' })
  expect(back.status).toBe(200)
  expect((await post('/password/recover/verify', given)).status).toBe(403)
  // What only the earlier password opens is kept, and so is the owner's own code.
  expect((await ask<{ old: object[] }>('GET /e2ee/me', { as: back.body })).body.old).toHaveLength(1)
  expect((await ask('GET /e2ee/recovery-code', { as: back.body })).body).toMatchObject({ has: true, blob })
  expect(
    (await post('/password/recover/verify', { username: 'helped', rc_auth: await proofOf('helped', own) })).status,
  ).toBe(200)
})

const sentSms = async (): Promise<Record<string, string>> =>
  (await ask<{ sms: Record<string, string> }>('GET /_control/sms')).body.sms

test('an SMS gives a new password while the service offers it, and its code works once', async () => {
  const person = await newcomer('phoned')
  accountOf(person.user.id)!.phone = '+989350001122'
  expect((await post('/password/forgot', { phone: '09350001122' })).status).toBe(403)
  await post('/_control/settings', { otp_enabled: true })
  for (const phone of ['۰۹۳۵ ۰۰۰ ۱۱۲۲', '09350009999'])
    expect((await post('/password/forgot', { phone })).status).toBe(204)
  const sms = await sentSms()
  expect(Object.keys(sms)).toEqual(['+989350001122'])
  // Asked for again because the first SMS was late.
  await post('/password/forgot', { phone: '09350001122' })
  expect(await sentSms()).toEqual(sms)
  const reset = async (code: string, password = 'from the phone'): Promise<number> =>
    (await ask('POST /password/reset', { as: person, body: { phone: '09350001122', code, password } })).status
  const code = sms['+989350001122']!
  // The second time because the first answer got lost.
  expect([await reset('x'), await reset(code), await reset(code), await reset(code, 'another one')]).toEqual([
    403, 204, 204, 403,
  ])
  expect([await enter('phoned', PASSWORD), await enter('phoned', 'from the phone')]).toEqual([403, 200])
  // What waits on the device that asked must not be taken for what lies on a lost one.
  expect((await ask('GET /config', { as: person })).body).toMatchObject({ me: { id: person.user.id } })
})

test('a code that came to the number of a whole family changes the password of the one who is named', async () => {
  const phone = '+989350003344'
  for (const name of ['father', 'daughter']) accountOf((await newcomer(name)).user.id)!.phone = phone
  await post('/_control/settings', { otp_enabled: true })
  await post('/password/forgot', { phone })
  const code = (await sentSms())[phone]
  const reset = async (username: string): Promise<number> =>
    (await post('/password/reset', { username, phone, code, password: 'from the phone' })).status
  expect([await reset('phoned'), await reset('Daughter'), await reset('father')]).toEqual([403, 204, 403])
  expect([await enter('daughter', 'from the phone'), await enter('father', PASSWORD)]).toEqual([200, 200])
})
