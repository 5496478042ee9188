// The way back for a forgotten password: with the recovery code, or with a temporary one that staff have approved.
import { KG } from '../../src/accounts/keys/key-guard'
import { byUsername, needOpen, ownRecord, type Account } from './accounts'
import { addressOf, api, Refusal, type Asked } from '../ground/api'
import { attempt } from '../ground/attempts'
import { base64, bodyOf, maybe, text } from '../ground/checks'
import { seconds } from '../ground/clock'
import { keyOf, resealed, sealedV2 } from './keys'
import { credential } from './password'
import { beginSession, endSessionsOf, loginOf } from './sessions'
import { decoySalt } from './sign-in'
import { fits, slowHash } from '../ground/slow-hash'
import { table } from '../ground/state'
import { note } from '../staff/log'
import { codeAndPage, secondStep } from './two-factor'

/** A code that restores the account, never the key. It is kept as the recovery code is: by its proof alone. */
interface Temporary {
  salt: string
  auth: string
  until: number
}
const temporary = table('temporary_codes', (): Record<number, Temporary> => ({}))

const WORKS_FOR = 14 * 86_400
const username = text(100)
const proof = base64(32)

function temporaryOf({ id }: Account): Temporary | undefined {
  const code = temporary[id]
  return code && code.until > seconds() ? code : undefined
}

/** One salt for whichever code will be typed; a recovery code made since then ends a temporary one. A name without an account has one too, always the same. */
function saltOf(name: string): string {
  const account = byUsername(name)
  const salt = account && (keyOf(account.id).rc_salt ?? temporaryOf(account)?.salt)
  return salt ?? decoySalt(`code:${name}`)
}

/** Makes the code that staff have approved; nobody can ask for it a second time. */
export async function makeTemporaryCode(account: Account): Promise<string> {
  const code = KG.makeCode()
  const salt = keyOf(account.id).rc_salt ?? KG.b64(crypto.getRandomValues(new Uint8Array(16)))
  temporary[account.id] = {
    salt,
    auth: await slowHash((await KG.fromCode(code, salt)).auth),
    until: seconds() + WORKS_FOR,
  }
  return code
}

/** Whose code this is, and of which kind. */
async function judged(c: Asked, name: string, rc_auth: string): Promise<{ account: Account; kind: 'code' | 'admin' }> {
  const from = addressOf(c)
  const right = attempt({ [`recover:${from}:${name.toLowerCase()}`]: 10, [`recover:${from}`]: 100 })
  const account = byUsername(name)
  // Both are always compared: the time tells nobody whether there is an account, or a code.
  const [own, given] = await Promise.all([
    fits(rc_auth, account && keyOf(account.id).rc_auth),
    fits(rc_auth, account && temporaryOf(account)?.auth),
  ])
  if (!account || !(own || given)) throw new Refusal('این کد برای این حساب درست نیست', 403)
  right()
  needOpen(account)
  return { account, kind: own ? 'code' : 'admin' }
}

api.post('/password/recover/begin', async c => c.json({ salt: saltOf((await bodyOf(c, { username })).username) }))

api.post('/password/recover/verify', async c => {
  const { username: name, rc_auth } = await bodyOf(c, { username, rc_auth: proof })
  const { account, kind } = await judged(c, name, rc_auth)
  const { pub, rc } = keyOf(account.id)
  return c.json({ kdf_salt: account.salt, pub, blob: kind === 'code' ? rc : undefined, kind })
})

/** Commits everything at once: the new password, the key sealed under it, the end of the code and of every other login. */
api.post('/password/recover/finish', async c => {
  const {
    username: name,
    rc_auth,
    auth_proof,
    wrapped_v2,
    ...second
  } = await bodyOf(c, {
    username,
    rc_auth: proof,
    auth_proof: proof,
    wrapped_v2: maybe(sealedV2),
    ...codeAndPage,
  })
  const { account, kind } = await judged(c, name, rc_auth)
  // The recovery code opens the key, so nothing of the account's history may be lost with it.
  if (kind === 'code' && !wrapped_v2) throw new Refusal('کلیدِ پیام‌هایت کامل نرسید — دوباره امتحان کن')
  secondStep(account, second)
  const known = await credential({ auth: auth_proof })
  const key = keyOf(account.id)
  // Another finish with this code may have come through meanwhile.
  if (kind === 'code' ? !key.rc_auth : !temporaryOf(account)) throw new Refusal('این کد یک بار به کار رفته', 403)
  Object.assign(account, known)
  resealed(key, wrapped_v2)
  // The owner's own code still opens the key that the temporary one can't.
  if (kind === 'code')
    Object.assign(key, { rc: undefined, rc_salt: undefined, rc_auth: undefined, rc_confirmed: undefined })
  delete temporary[account.id]
  endSessionsOf(account.id, loginOf(c))
  note(c, 'auth.password_recovered', {
    by: account,
    user: account,
    text: `با ${kind === 'code' ? 'کدِ بازیابی' : 'کدِ موقتِ پشتیبانی'} رمزِ تازه ساخت`,
  })
  return c.json({ user: ownRecord(account), token: beginSession(c, account.id) })
})
