// Registering, signing in and out, and what a person does with their own logins.
import { isVisible } from '../../src/core/pure/visible'
import { createHmac, randomBytes } from 'node:crypto'
import { addAccount, byUsername, nameTaken, needOpen, onSignUp, ownRecord, signedIn } from './accounts'
import { addressOf, api, done, Refusal, type Asked } from '../ground/api'
import { attempt, perAddress } from '../ground/attempts'
import { byPublicName } from '../chats/chats'
import { base64, bodyOf, matching, maybe, text } from '../ground/checks'
import { seconds } from '../ground/clock'
import { isPlain } from '../ground/plain'
import { declareSettings } from '../ground/settings'
import { phoneNumber } from './contact-book'
import { keyOf, resealed, sealedV2 } from './keys'
import { credential, knowsPassword, needOwner } from './password'
import { beginSession, endSession, endSessionsOf, loginOf, sessionsOf } from './sessions'
import { table } from '../ground/state'
import { note } from '../staff/log'
import { codeAndPage, secondStep } from './two-factor'

const typed = text(1000, 1)
const proof = base64(32)

const decoys = table('decoys', () => ({ secret: randomBytes(32).toString('hex') }))

/** A name without an account gets a salt too, always the same: the answer tells nobody who has one. */
export function decoySalt(name: string): string {
  return createHmac('sha256', decoys.secret).update(name.toLowerCase()).digest().subarray(0, 16).toString('base64')
}

api.get('/auth/params', c => {
  const name = c.req.query('u') ?? ''
  const account = byUsername(name)
  return c.json(account ? { salt: account.salt, ver: account.proof ? 2 : 1 } : { salt: decoySalt(name), ver: 2 })
})

/** People read these refusals, so each says what to change. */
function checked(given: { username: string; password: string; display_name: string; phone: string }): void {
  const wrong = !/^[A-Za-z0-9_]{3,32}$/.test(given.username)
    ? 'نام کاربری فقط حروفِ انگلیسی، عدد و _ می‌گیرد — بین ۳ تا ۳۲ حرف'
    : given.password.length < 8
      ? 'رمز عبور حداقل ۸ کاراکتر'
      : !isVisible(given.display_name)
        ? 'نام نمایشی را وارد کن'
        : !/^\+\d{7,18}$/.test(given.phone) && 'شمارهٔ موبایل درست نیست'
  if (wrong) throw new Refusal(wrong)
}

/** The answer that would have let them in has never arrived, however long ago that was. */
function neverEntered(userId: number): boolean {
  const logins = sessionsOf(userId)
  return logins.length > 0 && logins.every(({ unused }) => unused)
}

/** Counts one more try at somebody's password. */
function guess(c: Asked, name: string): () => void {
  const from = addressOf(c)
  return attempt({ [`login:${from}:${name.toLowerCase()}`]: 20, [`login:${from}`]: 200 })
}

declareSettings({ signups_per_hour: '' })

api.post('/register', async c => {
  const body = await bodyOf(c, {
    username: text(100),
    password: text(1000),
    display_name: text(64),
    phone: text(40),
    referral: maybe(matching(/^\w{2,32}$/)),
  })
  const given = { ...body, display_name: body.display_name.trim(), phone: phoneNumber(body.phone) }
  const from = addressOf(c)
  checked(given)
  attempt(
    { [`register:${from}`]: perAddress('signups_per_hour', 200) },
    60,
    'در این یک ساعت از این اینترنت حساب‌های زیادی ساخته شده — کمی بعد، یا با اینترنتِ دیگری، دوباره امتحان کن',
  )
  // First: nothing is waited for between the look for the name and taking it, or a repeated request would find its own name taken.
  const secret = await credential(given)
  // Asked for again, because the answer got lost: only the same person knows all of this, and nobody has entered since.
  const same = isPlain ? undefined : byUsername(given.username)
  if (
    same &&
    !same.proof &&
    (seconds() - same.created_at < 3600 || neverEntered(same.id)) &&
    same.phone === given.phone &&
    same.display_name === given.display_name
  ) {
    const right = guess(c, given.username)
    if (await knowsPassword(same, given)) {
      right()
      needOpen(same)
      return c.json({ user: ownRecord(same), token: beginSession(c, same.id) })
    }
  }
  if (byPublicName(given.username)) throw nameTaken()
  const account = addAccount({
    username: given.username,
    display_name: given.display_name,
    phone: given.phone,
    referral: given.referral ?? '',
    salt: randomBytes(16).toString('base64'),
    ...secret,
  })
  for (const told of onSignUp) told(account, from)
  note(c, 'auth.register', { by: account, user: account, text: 'حساب ساخت' })
  return c.json({ user: ownRecord(account), token: beginSession(c, account.id) })
})

api.post('/login', async c => {
  const given = await bodyOf(c, {
    username: text(100),
    auth: maybe(proof),
    password: maybe(typed),
    ...codeAndPage,
  })
  const right = guess(c, given.username)
  const account = byUsername(given.username)
  // Not 401: to a page that is signed in, that would say that its own login has ended.
  if (!(await knowsPassword(account, given)) || !account) {
    if (account) note(c, 'auth.login_failed', { user: account, text: 'با رمزِ اشتباه خواست وارد شود' })
    throw new Refusal('نام کاربری یا رمز درست نیست', 403)
  }
  right()
  needOpen(account)
  secondStep(account, given)
  note(c, 'auth.login', { by: account, user: account, text: 'وارد شد' })
  return c.json({ user: ownRecord(account), token: beginSession(c, account.id) })
})

api.post('/auth/upgrade', async c => {
  const { me } = signedIn(c)
  const { auth, wrapped } = await bodyOf(c, { auth: maybe(proof), wrapped: maybe(sealedV2) })
  await needOwner(c, auth)
  const key = keyOf(me.id)
  if (wrapped && key.v2 && !auth) throw new Refusal('این حساب نسخهٔ تازهٔ کلید را دارد', 409)
  if (wrapped) key.v2 = wrapped
  if (auth && !me.proof) Object.assign(me, await credential({ auth }))
  return done(c)
})

// Signing out works as often as it is asked: a page repeats it until it got through.
api.post('/logout', c => {
  const login = loginOf(c)
  if (login) endSession(login)
  return done(c)
})

api.post('/me/password', async c => {
  const { me, login } = signedIn(c)
  const { current, cur_auth, password, auth, wrapped } = await bodyOf(c, {
    current: text(1000),
    password: text(1000),
    cur_auth: maybe(proof),
    auth: maybe(proof),
    wrapped: maybe(sealedV2),
  })
  if (password.length < 8) throw new Refusal('رمز جدید حداقل ۸ کاراکتر')
  // After a no the page asks once more, whether the new one is in force already: each mistake counts twice.
  const right = attempt({ [`new-password:${me.id}`]: 20 })
  if (!(await knowsPassword(me, cur_auth && me.proof ? { auth: cur_auth } : { password: current })))
    throw new Refusal('رمز فعلی درست نیست', 403)
  right()
  Object.assign(me, await credential({ auth, password }, me))
  resealed(keyOf(me.id), wrapped)
  login.proven = seconds()
  endSessionsOf(me.id, login)
  note(c, 'auth.password_change', { user: me, text: 'رمزش را عوض کرد' })
  return done(c)
})

api.get('/sessions', c => {
  const { me, login } = signedIn(c)
  return c.json({
    sessions: sessionsOf(me.id)
      .filter(({ unused }) => !unused)
      .map(({ id, device, ip, last_active }) => ({ device, ip, last_active, current: id === login.id })),
  })
})

api.delete('/sessions/others', c => {
  const { me, login } = signedIn(c)
  if (endSessionsOf(me.id, login)) note(c, 'auth.logout_others', { user: me, text: 'دستگاه‌های دیگرش را خارج کرد' })
  return done(c)
})
