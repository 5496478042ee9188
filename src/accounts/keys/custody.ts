// Who holds the account's private key: in memory, in the copies on this device, sealed on the server.
import { latestKept } from '../../core/device'
import { holdKey, mintIdentity, publicHalf, type HeldKey } from './identity-key'
import { currentCopy, keepCurrentCopy, keepOlderCopy, olderCopies, retireCopy, setWorkerCopy } from './key-copies'
import { openUnderPassword, sealUnderPassword } from './password-seal'

/** The REST client, as far as this module uses it. */
export type KeyApi = (path: string, options?: { method?: string; body?: Record<string, unknown> }) => Promise<unknown>
export type SetupResult =
  | { ok: true }
  | { ok: false; reason: 'unsupported' | 'offline' | 'bad_password' | 'need_recovery' | `http_${number}` }

/** What the server keeps of an account's key. */
interface AccountRecord {
  pub?: string
  priv_wrapped?: string | null
}

/** One user's keys in this page. Work that outlives a sign-out goes on with an abandoned record and changes nothing. */
interface Custody {
  owner: number | null
  current: HeldKey | null
  older: CryptoKey[]
}
const nobody = (): Custody => ({ owner: null, current: null, older: [] })
let held = nobody()

export function supported(): boolean {
  return !!globalThis.crypto?.subtle && globalThis.isSecureContext !== false
}
export function ready(): boolean {
  return held.current !== null
}
export function hasOld(): boolean {
  return held.older.length > 0
}

/** The keys that may open a message, the current one first. */
export function privateKeys(): CryptoKey[] {
  return held.current ? [held.current.key, ...held.older] : held.older
}

/** Forgets every key in this page. The copies stay: an account never sealed under its password has no others. */
export function reset(): Promise<void> {
  held = nobody()
  return setWorkerCopy(null)
}

/** The keys of two accounts never meet: another user's are forgotten first. */
function custodyOf(uid: number): Custody {
  if (held.owner !== null && held.owner !== uid) void reset()
  held.owner = uid
  return held
}

async function loadOlder(mine: Custody): Promise<void> {
  if (mine.owner === null) return
  const keys = await Promise.allSettled(olderCopies(mine.owner).map(holdKey))
  mine.older = keys.flatMap(key => (key.status === 'fulfilled' ? key.value.key : []))
}

async function makeCurrent(mine: Custody, key: HeldKey): Promise<void> {
  mine.current = key
  if (mine.owner === null || mine !== held) return
  keepCurrentCopy(mine.owner, key.jwk)
  await setWorkerCopy({ jwk: key.jwk, uid: mine.owner })
}

async function loadCurrent(mine: Custody, uid: number): Promise<boolean> {
  const jwk = currentCopy(uid)
  if (!jwk) return false
  try {
    await makeCurrent(mine, await holdKey(jwk))
  } catch {
    return false /* a damaged copy counts as none */
  }
  return true
}

function reasonOf(error: unknown): `http_${number}` | 'offline' {
  const status = (error as { status?: unknown } | null)?.status
  return typeof status === 'number' ? `http_${status}` : 'offline'
}

/** Restores the signed-in user's key on this device, or makes the first one of a new account. */
export async function setup(uid: number, password: string | null, api: KeyApi): Promise<SetupResult> {
  if (!supported()) return { ok: false, reason: 'unsupported' }
  const mine = custodyOf(uid)
  // Another way in (an unlock, a second setup) may have opened the key while this one waited.
  const otherwise = (reason: Exclude<SetupResult, { ok: true }>['reason']): SetupResult =>
    mine.current ? { ok: true } : { ok: false, reason }
  if (mine.current) return { ok: true }
  await loadOlder(mine)
  if (await loadCurrent(mine, uid)) return { ok: true }

  let account: AccountRecord | null | undefined
  try {
    account = (await api('/e2ee/me')) as typeof account
  } catch (error) {
    return otherwise(reasonOf(error))
  }
  // No answer never means "no key yet": a second identity would lock the account out of its messages.
  if (!account || typeof account !== 'object' || mine !== held) return otherwise('offline')
  if (mine.current) return { ok: true }

  if (!account.pub) return makeFirstKey(mine, uid, password, api, otherwise)
  const landed = await unconfirmedKey(uid, account.pub)
  if (landed) {
    await makeCurrent(mine, landed)
    return { ok: true }
  }
  if (password && account.priv_wrapped) {
    try {
      await makeCurrent(mine, await holdKey(await openUnderPassword(account.priv_wrapped, password)))
      return { ok: true }
    } catch {
      /* sealed under another password: the caller has more ways to try */
    }
  }
  return otherwise(password ? 'bad_password' : 'need_recovery')
}

async function makeFirstKey(
  mine: Custody,
  uid: number,
  password: string | null,
  api: KeyApi,
  otherwise: (reason: ReturnType<typeof reasonOf>) => SetupResult,
): Promise<SetupResult> {
  const { pub, jwk } = await mintIdentity()
  const sealed = password ? await sealUnderPassword(jwk, password) : null
  // The server may have it though no answer comes, or though the app is killed before: nobody else has its private half.
  keepOlderCopy(uid, jwk)
  await latestKept()
  if (mine !== held) return otherwise('offline')
  try {
    if (!(await api('/e2ee/keys', { method: 'POST', body: { pub, priv_wrapped: sealed } })))
      throw new Error('an empty answer')
  } catch (error) {
    return otherwise(reasonOf(error))
  }
  await makeCurrent(mine, await holdKey(jwk))
  return { ok: true }
}

/** The key of an earlier upload whose answer was lost, when it turns out to be the account's. */
async function unconfirmedKey(uid: number, pub: string): Promise<HeldKey | null> {
  for (const jwk of olderCopies(uid)) {
    try {
      if ((await publicHalf(jwk)) === pub) return await holdKey(jwk)
    } catch {
      /* a damaged copy opens nothing */
    }
  }
  return null
}

/** Seals the open key under a new password in the older form, for devices that read only that. */
export async function rewrap(password: string, api: KeyApi): Promise<boolean> {
  if (!held.current) return false
  const sealed = await sealUnderPassword(held.current.jwk, password)
  try {
    return !!(await api('/e2ee/keys', { method: 'POST', body: { wrapped_only: sealed } }))
  } catch {
    return false /* the caller goes on: the newer form is already in place */
  }
}

export async function exportPriv(): Promise<JsonWebKey | null> {
  return held.current && { ...held.current.jwk }
}

/**
 * The public half for which a user's own copies are sealed: never the server's word, or whoever has taken it would read along.
 * Where the account's key is `locked`, a key of this device stands in; what was sealed for it is sealed again later.
 */
export async function ownPublic(uid: number, locked = false): Promise<string | null> {
  const known = (): JsonWebKey | null | undefined =>
    (held.owner === uid && held.current?.jwk) || currentCopy(uid) || olderCopies(uid)[0]
  if (locked && !known()) await addOld((await mintIdentity()).jwk, uid)
  const jwk = known()
  // On a full phone a new one is lost with the page, and what was sealed for it would be, too.
  return jwk ? publicHalf(jwk).catch(() => null) : null
}

/** Takes over a key that was opened by another way, if it is the one that the account has. */
export async function adoptPriv(jwk: JsonWebKey, expectPub?: string | null, uid?: number | null): Promise<boolean> {
  try {
    const key = await holdKey(jwk)
    if (expectPub && (await publicHalf(key.jwk)) !== expectPub) return false
    const mine = uid == null ? held : custodyOf(uid)
    await makeCurrent(mine, key)
    await loadOlder(mine)
    return true
  } catch {
    return false /* not a key */
  }
}

/** Whether the key in this page is still the account's; null when nobody can tell. An account without any gets this one. */
export async function holdsAccountKey(api: KeyApi): Promise<boolean | null> {
  const asked = held.current
  if (!asked) return null
  try {
    const account = (await api('/e2ee/me')) as AccountRecord | null | undefined
    const mine = await publicHalf(asked.jwk)
    if (!account || held.current !== asked) return null
    if (account.pub) return mine === account.pub
    // While the server has no public key of this user, nobody can write to them.
    return (await api('/e2ee/keys', { method: 'POST', body: { pub: mine, priv_wrapped: null } })) ? true : null
  } catch {
    return null /* no answer is no proof that the key was replaced */
  }
}

/** Sets aside a key that the account replaced elsewhere; it goes on opening what was sealed for it. */
export async function retire(): Promise<void> {
  const mine = held
  const replaced = mine.current
  if (mine.owner !== null) retireCopy(mine.owner, replaced?.jwk)
  if (replaced) mine.older = [replaced.key, ...mine.older]
  mine.current = null
  await setWorkerCopy(null)
  await loadOlder(mine)
}

/** Keeps an older key of the account, so that the messages sealed for it open here. */
export async function addOld(jwk: JsonWebKey | null | undefined, uid: number | null | undefined): Promise<boolean> {
  if (!jwk?.d || uid == null) return false
  keepOlderCopy(uid, jwk)
  if (held.owner === null || held.owner === uid) await loadOlder(custodyOf(uid))
  return true
}
