// The account keys: public halves for everybody who writes to somebody, private halves only as sealed by their owner.
import { createPublicKey } from 'node:crypto'
import { accountOf, signedIn } from './accounts'
import { api, done, Refusal } from '../ground/api'
import { base64, bodyOf, idIn, maybe, oneOf, type Check } from '../ground/checks'
import { seconds } from '../ground/clock'
import { needOwner } from './password'
import { slowHash } from '../ground/slow-hash'
import { table } from '../ground/state'
import { note } from '../staff/log'

/** The sealed copies of one private key: under the password in its older and newer form, and under the recovery code. */
interface Copies {
  v1?: string
  v2?: string
  rc?: string
  rc_salt?: string
}
interface AccountKey extends Copies {
  pub?: string
  /** Slow hash of the recovery code's proof. */
  rc_auth?: string
  rc_confirmed?: boolean
  /** Copies under earlier passwords and codes, newest first: whoever remembers one can still open old messages. */
  old: (Copies & { pub: string })[]
  /** How unlocking went on this person's devices, newest first. */
  events: { kind: string; how?: string; device: string; at: number }[]
}

const keys = table('keys', (): Record<number, AccountKey> => ({}))

export function keyOf(userId: number): AccountKey {
  return (keys[userId] ??= { old: [], events: [] })
}

/** Called when somebody has their first key, or has started over with a new one. */
export const onNewKey: ((userId: number, first: boolean) => void)[] = []

/** Puts copies that no longer fit the account among the old ones. */
function setAside(key: AccountKey, copies: Copies): void {
  if (key.pub && (copies.v1 || copies.v2 || copies.rc)) key.old = [{ pub: key.pub, ...copies }, ...key.old].slice(0, 20)
}

/** After a new password. Copies that only the earlier one opens would keep new devices locked if they counted as the current ones. */
export function resealed(key: AccountKey, v2: string | undefined): void {
  if (!v2) setAside(key, { v1: key.v1, v2: key.v2 })
  Object.assign(key, { v1: undefined, v2 })
}

/** JSON text with exactly these members, each a text. */
const sealed =
  (members: string[], version?: number): Check<string> =>
  value => {
    try {
      if (typeof value === 'string' && value.length <= 2000) {
        const copy = JSON.parse(value) as Record<string, unknown>
        if (copy.v === version && members.every(member => typeof copy[member] === 'string')) return value
      }
    } catch {
      /* not JSON: refused below */
    }
    throw new Refusal('کلیدِ پیام‌هایت کامل نرسید — دوباره امتحان کن')
  }
const sealedV1 = sealed(['s', 'i', 'c'])
export const sealedV2 = sealed(['i', 'c'], 2)
/** A P-256 public key with its frame. For one that no device can read, everybody would try to seal again without end. */
const publicKey: Check<string> = value => {
  const pub = base64(91)(value)
  try {
    if (
      createPublicKey({ key: Buffer.from(pub, 'base64'), format: 'der', type: 'spki' }).asymmetricKeyDetails
        ?.namedCurve === 'prime256v1'
    )
      return pub
  } catch {
    /* not a key: refused below */
  }
  throw new Refusal('کلیدِ پیام‌هایت کامل نرسید — دوباره امتحان کن')
}

api.get('/e2ee/me', c => {
  const { pub, v1, v2, old } = keyOf(signedIn(c).me.id)
  return c.json({ pub, priv_wrapped: v1, priv_v2: v2, old })
})

api.post('/e2ee/keys', async c => {
  const { me } = signedIn(c)
  const { pub, priv_wrapped, wrapped_only } = await bodyOf(c, {
    pub: maybe(publicKey),
    priv_wrapped: maybe(sealedV1),
    wrapped_only: maybe(sealedV1),
  })
  const key = keyOf(me.id)
  if (wrapped_only && key.pub) {
    await needOwner(c)
    setAside(key, { v1: key.v1 })
    key.v1 = wrapped_only
  } else {
    if (!pub) throw new Refusal('کلیدِ پیام‌هایت کامل نرسید — دوباره امتحان کن')
    // A second key would lock the first one's messages on every other device.
    if (key.pub) throw new Refusal('این حساب کلید دارد', 409)
    Object.assign(key, { pub, v1: priv_wrapped })
    for (const told of onNewKey) told(me.id, true)
  }
  return done(c)
})

/** Starting over with a new key, for somebody who can't open the old one. */
api.post('/e2ee/rotate', async c => {
  const { me } = signedIn(c)
  const { auth, pub, priv_v2 } = await bodyOf(c, { auth: base64(32), pub: publicKey, priv_v2: sealedV2 })
  await needOwner(c, auth)
  const key = keyOf(me.id)
  const { v1, v2, rc, rc_salt } = key
  setAside(key, { v1, v2, rc, rc_salt })
  Object.assign(key, {
    pub,
    v1: undefined,
    v2: priv_v2,
    rc: undefined,
    rc_salt: undefined,
    rc_auth: undefined,
    rc_confirmed: undefined,
  })
  for (const told of onNewKey) told(me.id, false)
  return done(c)
})

api.get('/e2ee/recovery-code', c => {
  const { rc, rc_salt, rc_confirmed } = keyOf(signedIn(c).me.id)
  return c.json({ has: !!rc, confirmed: !!rc_confirmed, blob: rc, salt: rc_salt })
})

api.post('/e2ee/recovery-code', async c => {
  const { me } = signedIn(c)
  const key = keyOf(me.id)
  const { wrapped, rc_salt, rc_auth, auth } = await bodyOf(c, {
    wrapped: sealedV2,
    rc_salt: base64(16),
    rc_auth: base64(32),
    auth: maybe(base64(32)),
  })
  await needOwner(c, auth)
  const hash = await slowHash(rc_auth)
  Object.assign(key, { rc: wrapped, rc_salt, rc_auth: hash, rc_confirmed: false })
  note(c, 'auth.recovery_code_issued', { user: me, text: 'کدِ بازیابیِ تازه ساخت' })
  return done(c)
})

api.post('/e2ee/recovery-code/confirm', c => {
  const key = keyOf(signedIn(c).me.id)
  if (key.rc) key.rc_confirmed = true
  return done(c)
})

api.post('/e2ee/event', async c => {
  const { me, login } = signedIn(c)
  const event = await bodyOf(c, {
    kind: oneOf('locked', 'unlocked', 'unlock_failed', 'old_opened'),
    how: maybe(oneOf('password', 'code')),
  })
  const key = keyOf(me.id)
  key.events = [{ ...event, device: login.device, at: seconds() }, ...key.events].slice(0, 50)
  return done(c)
})

api.get('/e2ee/key/:id', c => {
  signedIn(c)
  const id = idIn(c)
  if (!accountOf(id)) throw new Refusal('این کاربر پیدا نشد', 404)
  return c.json({ pub: keyOf(id).pub })
})
