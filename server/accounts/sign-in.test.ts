// @vitest-environment node
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { KG } from '../../src/accounts/keys/key-guard'
import { mintIdentity } from '../../src/accounts/keys/identity-key'
import { sealUnderPassword } from '../../src/accounts/keys/password-seal'
import { accountOf } from './accounts'
import { now } from '../ground/clock'
import { here } from '../ground/here'
import { saveState } from '../ground/state'
import { ask, connect, newcomer, origin, PASSWORD, restart, trialServer, type Newcomer } from '../ground/trial'
import { codeAt } from './two-factor'
import './people'

// The tests below run in order against one server, whose accounts and clock carry over from one to
// the next. The account dariush from the first test serves two later ones, and time moved ahead
// stays moved, so a test that is run alone or moved up may fail for want of what came before it.
trialServer()

/**
 * Needs no login, as a browser must know the salt before it can make a proof. A ver of 1 means
 * that the account still signs in by password alone, 2 that it has moved to the proof.
 */
const params = async (name: string): Promise<{ salt: string; ver: number }> =>
  (await ask<{ salt: string; ver: number }>(`GET /auth/params?u=${name}`)).body
/**
 * Asks for the salt at each call, so a proof made after a change of password uses whatever salt
 * the account has by then. The one derivation gives both authProof, which the server gets, and
 * kek, which stays here to wrap the key.
 */
const half = async (name: string, password: string): ReturnType<typeof KG.fromPassword> =>
  KG.fromPassword(password, (await params(name)).salt)
const login = (username: string, more: Record<string, unknown>): ReturnType<typeof ask<Newcomer>> =>
  ask<Newcomer>('POST /login', { body: { username, ...more } })

/** Registered, and moved to the proof as the first login does it. */
async function settled(username: string): Promise<Newcomer & { copy: string }> {
  // Relies on newcomer having registered with PASSWORD: the proof and the wrapped copy both come
  // from it. The copy is handed back so that a test can find it again in the server's answers.
  const person = await newcomer(username)
  const { authProof, kek } = await half(username, PASSWORD)
  const { pub, jwk } = await mintIdentity()
  const copy = await KG.wrap(kek, jwk)
  await ask('POST /e2ee/keys', { as: person, body: { pub, priv_wrapped: null } })
  // Checked here, so that a move that failed shows at once and not as a puzzling refusal later in
  // some test.
  expect((await ask('POST /auth/upgrade', { as: person, body: { auth: authProof, wrapped: copy } })).status).toBe(204)
  return { ...person, copy }
}

test('a new account signs in with its password until it has moved to the proof, then with either', async () => {
  await newcomer('parisa')
  expect(await params('parisa')).toMatchObject({ ver: 1 })
  // The capital letter is deliberate: the name was registered as parisa, and case must not matter
  // when signing in.
  expect((await login('Parisa', { password: PASSWORD })).status).toBe(200)

  await settled('dariush')
  expect(await params('dariush')).toMatchObject({ ver: 2 })
  expect((await login('dariush', { auth: (await half('dariush', PASSWORD)).authProof })).body.user.username).toBe(
    'dariush',
  )
  // Persian digits count as the Latin ones, so the password works from either keyboard. This tests
  // something only while PASSWORD contains 12; otherwise replace changes nothing.
  expect((await login('dariush', { password: PASSWORD.replace('12', '۱۲') })).status).toBe(200)
  // A wrong password, a proof made from a wrong password, and neither of the two: the last must be
  // refused like the others, not pass for want of anything to compare.
  for (const wrong of [{ password: 'wrong' }, { auth: (await half('dariush', 'wrong')).authProof }, {}]) {
    expect((await login('dariush', wrong)).status).toBe(403)
  }
})

test('an account that has moved to the proof stays so, though its next password comes without one', async () => {
  const person = await settled('kaveh')
  const body = { current: PASSWORD, password: 'set from elsewhere' }
  // Only the plain password is sent, yet a proof derived from it works below. The server therefore
  // has to work out for itself what that proof is compared with.
  expect((await ask('POST /me/password', { as: person, body })).status).toBe(204)
  expect(await params('kaveh')).toMatchObject({ ver: 2 })
  const { authProof: auth } = await half('kaveh', body.password)
  expect((await login('kaveh', { auth })).status).toBe(200)
})

test('a name without an account looks like one that has moved', async () => {
  const salt = (await params('nobody')).salt
  expect(Buffer.from(salt, 'base64')).toHaveLength(16)
  // The made-up salt must stay the same between requests and whatever the case of the name. One
  // that changed each time would show that no account stands behind it.
  expect(await params('NOBODY')).toEqual({ salt, ver: 2 })
  // The refusal is compared with that of an account that exists, word for word, since a different
  // text would tell the two apart.
  expect((await login('nobody', { password: 'x' })).body).toEqual((await login('dariush', { password: 'x' })).body)
})

// Each fault replaces one field of an otherwise valid registration, so the words looked for can
// come only from that field. The last row needs dariush from the first test.
test.each([
  [{ username: 'پریسا' }, 'نام کاربری'],
  [{ password: 'short' }, 'رمز'],
  [{ phone: '0912' }, 'موبایل'],
  [{ display_name: '  ' }, 'نام نمایشی'],
  [{ username: 'DARIUSH' }, 'قبلاً گرفته'],
])('registering with %j is refused in words', async (fault, words) => {
  const { status, body } = await ask('POST /register', {
    body: { username: 'fine', password: PASSWORD, display_name: 'x', phone: '+989120000000', ...fault },
  })
  expect(status).toBeGreaterThanOrEqual(400)
  expect(body.error).toContain(words)
})

test('guessing ends after some tries, many at once included, and opens again later', async () => {
  await newcomer('target')
  // Of 25 tries, 20 are compared and 5 turned away. Sent all at once, they also show that a try
  // counts when it arrives: if it counted only after the slow comparison, all 25 would slip
  // through.
  const tries = await Promise.all(Array.from({ length: 25 }, () => login('target', { password: 'guess' })))
  expect(tries.filter(({ status }) => status === 429)).toHaveLength(5)
  // Even the right password is refused now; otherwise a guesser could go on and notice the hit.
  expect((await login('target', { password: PASSWORD })).status).toBe(429)
  await ask('POST /_control/clock', { body: { ms: 16 * 60_000 } })
  expect((await login('target', { password: PASSWORD })).status).toBe(200)
})

test('a page of ours holds its login in a cookie that no script and no other site can use', async () => {
  await newcomer('cookie')
  // With this header beginSession takes the request for one of our own pages: it sets the cookie
  // and puts the word "cookie" where the token would be.
  const own = { Origin: origin() }
  const answer = await ask<Newcomer>('POST /login', { headers: own, body: { username: 'cookie', password: PASSWORD } })
  const cookie = answer.headers.get('Set-Cookie')!
  expect(cookie).toMatch(/HttpOnly.*SameSite=Strict/)
  expect(cookie).not.toContain(`=${answer.body.token};`)
  // Only the name and value go back to the server, as a browser sends them; the attributes after
  // the first semicolon stay behind.
  const Cookie = cookie.split(';')[0]!
  expect((await ask('GET /sessions', { headers: { Cookie } })).status).toBe(200)
  expect((await ask('DELETE /sessions/others', { headers: { Cookie, ...own } })).status).toBe(204)
  // The same cookie with a foreign Origin: tokenOf passes over it, so the request counts as
  // nobody's.
  expect(
    (await ask('DELETE /sessions/others', { headers: { Cookie, Origin: 'https://elsewhere.example' } })).status,
  ).toBe(401)
  // The body holds only the word in the token's place. Sent as a token, its hash matches no
  // session.
  expect((await ask('GET /sessions', { as: answer.body })).status).toBe(401)
  const told = await newcomer('told')
  // A second login ends the first from elsewhere. endSessionsOf notes the ended token's hash, by
  // which GET /config can still tell that device whose login it had.
  await ask('DELETE /sessions/others', { as: (await login('told', { password: PASSWORD })).body as Newcomer })
  expect((await ask('GET /config', { as: told })).body).toMatchObject({ signed_out: { user_id: told.user.id } })
  // The array's elements are awaited one after another, so the config is asked for after the
  // logout. The second logout has no login left to end and still succeeds.
  const ended = [
    await ask('POST /logout', { headers: { Cookie, ...own } }),
    await ask('GET /config', { headers: { Cookie } }),
    await ask('POST /logout', { headers: { Cookie, ...own } }),
  ]
  expect(ended.map(({ status }) => status)).toEqual([204, 200, 204])
  expect(ended[1]!.body).not.toHaveProperty('me')
  expect(ended[1]!.body, 'they did it here').not.toHaveProperty('signed_out')
  // Such an answer may arrive after the next sign-in's.
  expect(ended.map(({ headers }) => headers.get('Set-Cookie'))).toEqual([null, null, null])
})

test('a browser that signs in anew keeps its former login until the new one is used: the answer may get lost', async () => {
  await newcomer('anew')
  // Signs in as a page of ours, with the cookie the browser holds, if any, and gives the new one.
  // Passing an older cookie plays a browser that never received the latest answer.
  const enter = async (Cookie = ''): Promise<string> => {
    const { headers } = await ask('POST /login', {
      headers: { Origin: origin(), ...(Cookie && { Cookie }) },
      body: { username: 'anew', password: PASSWORD },
    })
    return headers.get('Set-Cookie')!.split(';')[0]!
  }
  const works = async (Cookie: string): Promise<boolean> =>
    (await ask('GET /sessions', { headers: { Cookie } })).status === 200
  const first = await enter()
  // The new session remembers the first in its replaces field and ends it only when used. As this
  // cookie never gets used, the first goes on working.
  const lost = await enter(first)
  expect(await works(first)).toBe(true)
  // Signing in with the first cookie again ends the lost login, because that one also names the
  // first as the login it replaces.
  const second = await enter(first)
  // The order counts: asking with the second cookie is what ends the first login. Were the first
  // asked before it, it would still work.
  expect([await works(lost), await works(second), await works(first)]).toEqual([false, true, false])
})

test('registering twice at once, as over a line that breaks, makes one account and lets its owner in', async () => {
  const body = { username: 'hasty', password: PASSWORD, display_name: 'عجول', phone: '+989120000001' }
  const both = await Promise.all([1, 2].map(() => ask<Newcomer>('POST /register', { body })))
  expect(both.map(({ status }) => status)).toEqual([200, 200])
  expect(both[0]!.body.user.id).toBe(both[1]!.body.user.id)
  // The same name and password with another phone number is no repetition but a claim to a name
  // that is taken.
  expect((await ask('POST /register', { body: { ...body, phone: '+989120000002' } })).status).toBe(409)
  // A cut may last for hours.
  await ask('POST /_control/clock', { body: { ms: 2 * 3_600_000 } })
  expect(await ask('POST /register', { body })).toMatchObject({
    status: 200,
    body: { user: { id: both[0]!.body.user.id } },
  })
})

test('registering once more tells no more about a password than signing in does', async () => {
  const body = { username: 'guessed', password: PASSWORD, display_name: 'x', phone: '+989120000003' }
  await ask('POST /register', { body })
  // Registering a taken name with some password amounts to a guess at it, so these tries are
  // limited as at sign-in: 20 of 25 go through. The refused sign-in at the end shows that both
  // ways share one count.
  const tries = await Promise.all(
    Array.from({ length: 25 }, (_, at) => ask('POST /register', { body: { ...body, password: `a guess ${at}` } })),
  )
  expect(tries.filter(({ status }) => status === 429)).toHaveLength(5)
  expect((await ask('POST /register', { body })).status).toBe(429)
  expect((await login('guessed', { password: PASSWORD })).status).toBe(429)
})

test('one address makes so many accounts an hour', async () => {
  await ask('POST /_control/settings', { body: { signups_per_hour: 3 } })
  const register = async (at: number): Promise<number> =>
    (
      await ask('POST /register', {
        body: { username: `crowd${at}`, password: PASSWORD, display_name: 'x', phone: '+989120000004' },
      })
    ).status
  // An hour passes first, so that accounts made by earlier tests no longer count. Of the five then
  // asked for at once, three are made and two refused.
  await ask('POST /_control/clock', { body: { ms: 3_600_000 } })
  const statuses = await Promise.all([1, 2, 3, 4, 5].map(register))
  expect(statuses.filter(status => status === 429)).toHaveLength(2)
  await ask('POST /_control/clock', { body: { ms: 3_600_000 } })
  expect(await register(6)).toBe(200)
  await ask('POST /_control/settings', { body: { signups_per_hour: '' } })
})

test('a sign-in whose answer got lost is no second device', async () => {
  await newcomer('once')
  // The function reads phone only when called, so it may stand above the declaration but must not
  // run before it.
  const devices = async (): Promise<object[]> =>
    (await ask<{ sessions: object[] }>('GET /sessions', { as: phone })).body.sessions
  const [lost, phone] = [
    (await login('once', { password: PASSWORD })).body,
    (await login('once', { password: PASSWORD })).body,
  ]
  // Three logins exist by now: the one from registering and the two above. Only phone has been
  // used, by this very request, and unused ones are left out of the list.
  expect(await devices()).toHaveLength(1)
  await ask('GET /config', { as: lost })
  expect(await devices()).toHaveLength(2)
})

test('a new password ends the other logins with their pages, and copies under the old one stop counting', async () => {
  // Inside this test the name hides the imported here, which stands for the server's own
  // surroundings.
  const here = await settled('shirin')
  const there = (await login('shirin', { password: PASSWORD })).body
  const page = await connect(there)
  // Listens before the password changes, or the disconnect could come and go unheard.
  const cut = new Promise(resolve => page.once('disconnect', resolve))
  // Six mistakes: the page asks twice each time.
  for (let times = 0; times < 12; times++)
    expect(
      (await ask('POST /me/password', { as: here, body: { current: 'wrong', password: 'another one' } })).status,
    ).toBe(403)
  expect(
    (await ask('POST /me/password', { as: here, body: { current: PASSWORD, password: 'another one' } })).status,
  ).toBe(204)
  // This is the reason Socket.IO gives when the server closes the connection; a broken line or the
  // page's own leaving would give another.
  expect(await cut).toBe('io server disconnect')
  expect((await ask('GET /e2ee/me', { as: there })).status).toBe(401)
  expect((await login('shirin', { password: PASSWORD })).status).toBe(403)
  expect((await login('shirin', { password: 'another one' })).status).toBe(200)
  const { body } = await ask('GET /e2ee/me', { as: here })
  expect(body).not.toHaveProperty('priv_v2')
  // The copy wrapped under the old password is no longer offered as the current one, but it is
  // kept beside its public key: whoever still knows that password can open it.
  expect(body.old).toEqual([{ pub: body.pub, v2: here.copy }])
})

test('whoever finds a device signed in cannot set a password of their own through the move to the proof', async () => {
  const person = await newcomer('careless')
  const { authProof } = await half('careless', 'chosen by a thief')
  // Time passes before the attempt, so the login is no longer freshly proven, as it is when
  // settled makes the same move right after registering.
  await ask('POST /_control/clock', { body: { ms: 20 * 60_000 } })
  expect((await ask('POST /auth/upgrade', { as: person, body: { auth: authProof, wrapped: '' } })).status).toBe(403)
  const moved = await settled('careful')
  const guess = async (): Promise<number> =>
    (await ask('POST /auth/upgrade', { as: moved, body: { auth: authProof, wrapped: '' } })).status
  expect(await guess()).toBe(403)
  // Which of the ten gets stopped is left open; what matters is that guessing here has an end too.
  // The owner can still sign in afterwards.
  expect(await Promise.all(Array.from({ length: 10 }, guess))).toContain(429)
  expect((await login('careful', { password: PASSWORD })).status).toBe(200)
})

test('with a login alone nobody takes an account over; its password opens the way for a while', async () => {
  const owner = await settled('robbed')
  const { copy: wrapped } = owner
  const { authProof: auth } = await half('robbed', PASSWORD)
  // Gives base64 of the right length but with a made-up value, so a refusal is not due to the
  // shape of the field.
  const bytes = (length: number): string => Buffer.alloc(length, 7).toString('base64')
  const code = { wrapped, rc_salt: bytes(16), rc_auth: bytes(32) }
  const profile = { display_name: 'x', bio: '', phone: '+989350009988' }
  // Each of these changes a way into the account or to its key: the recovery code, the wrapped
  // key, the proof's copy, the phone and the username.
  const deeds: [string, object][] = [
    ['POST /e2ee/recovery-code', code],
    ['POST /e2ee/keys', { wrapped_only: await sealUnderPassword((await mintIdentity()).jwk, 'chosen by a thief') }],
    ['POST /auth/upgrade', { wrapped }],
    ['PATCH /me', profile],
    ['PATCH /me', { display_name: 'x', bio: '', username: 'known_to_the_thief' }],
  ]
  const tried = (more = {}): Promise<number[]> =>
    Promise.all(deeds.map(async ([path, body]) => (await ask(path, { as: owner, body: { ...body, ...more } })).status))
  const before = (await ask('GET /e2ee/me', { as: owner })).body
  // After eleven minutes the sign-in no longer counts as proof of who is asking, though the login
  // itself still works.
  await ask('POST /_control/clock', { body: { ms: 11 * 60_000 } })
  expect(await tried()).toEqual([403, 403, 403, 403, 403])
  expect(await ask('POST /e2ee/recovery-code', { as: owner, body: code })).toMatchObject({
    body: { need_password: true },
  })
  // A false proof is refused like a missing one, and the comparison after it shows that none of
  // the refused requests left a trace.
  expect((await ask('POST /e2ee/recovery-code', { as: owner, body: { ...code, auth: bytes(32) } })).status).toBe(403)
  expect((await ask('GET /e2ee/me', { as: owner })).body).toEqual(before)
  // What isn't about getting in is changed as before.
  expect((await ask('PATCH /me', { as: owner, body: { ...profile, phone: undefined } })).status).toBe(200)

  // The true proof renews the session's proven time. That is why the two requests after it, the
  // repeated one and the change of phone, pass without any proof.
  expect((await ask('POST /e2ee/recovery-code', { as: owner, body: { ...code, auth } })).status).toBe(204)
  // Asked for again, because the answer got lost.
  expect((await ask('POST /e2ee/recovery-code', { as: owner, body: code })).status).toBe(204)
  expect((await ask('PATCH /me', { as: owner, body: profile })).status).toBe(200)
})

test('a second step is asked for once it is on, and each code works once', async () => {
  const boss = await newcomer('boss')
  expect((await ask('POST /admin/2fa/setup', { as: boss })).status).toBe(403)
  // The server runs in this same process, so changing the record here takes effect with the next
  // request.
  accountOf(boss.user.id)!.role = 'admin'
  const { secret } = (await ask<{ secret: string }>('POST /admin/2fa/setup', { as: boss })).body
  // Counts in steps of 30 seconds on the server's clock, which the tests can move: at 90,000 ms
  // the step is 3.
  const code = (): string => codeAt(secret, Math.floor(now() / 30_000))
  expect((await ask('POST /admin/2fa/enable', { as: boss, body: { code: code() } })).status).toBe(204)
  const used = code()
  expect((await login('boss', { password: PASSWORD })).body).toMatchObject({ need2fa: true })
  // Switching the second step on has already used this code up, so it can't serve for a sign-in as
  // well.
  expect((await login('boss', { password: PASSWORD, code: used })).status).toBe(403)
  // Two steps further on, code() gives one that nobody has used yet.
  await ask('POST /_control/clock', { body: { ms: 60_000 } })
  // With a wrong password the answer doesn't mention a second step, which would confirm that the
  // account has one. Nor may it use up the code, which the next sign-in needs.
  expect((await login('boss', { password: 'wrong', code: code() })).body).not.toHaveProperty('need2fa')
  const asked = { password: PASSWORD, code: code(), page: 'secret of one page' }
  expect((await login('boss', asked)).status).toBe(200)
  // Its answer got lost: the same page comes in, nobody else does.
  expect((await login('boss', asked)).status).toBe(200)
  expect((await login('boss', { ...asked, page: 'another page' })).status).toBe(403)
  expect((await login('boss', { ...asked, page: undefined })).status).toBe(403)
})

test('a restart keeps people signed in, and what it read holds no password, proof or token', async () => {
  const person = await settled('stayer')
  const { authProof } = await half('stayer', PASSWORD)
  await saveState()
  const saved = await readFile(join(here.data, 'records.jsonl'), 'utf8')
  // Shows that the account is in the file at all; without this, the search for secrets would also
  // succeed on an empty one.
  expect(saved).toContain('stayer')
  for (const secret of [PASSWORD, authProof, person.token]) expect(saved).not.toContain(secret)
  await restart()
  // The old token still works because the session was saved under its hash, which the server makes
  // anew from the token at each request.
  expect((await ask('GET /config', { as: person })).body.me).toEqual(person.user)
})

test('the codes are those of any authenticator app', () => {
  // RFC 6238, appendix B, cut to six digits.
  const secret = 'GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ'
  // Second 59 lies in step 1, and 1,111,111,109 in step 37,037,036. The codes are compared as
  // text, since a number would lose the leading zero of the second.
  expect([59, 1_111_111_109, 20_000_000_000].map(second => codeAt(secret, Math.floor(second / 30)))).toEqual([
    '287082',
    '081804',
    '353130',
  ])
})
