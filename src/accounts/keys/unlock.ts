// Opens the account's key on this device from the sealed copies on the server.
import { api } from '../../core/net/api'
import { askTwice } from '../../core/net/ask-twice'
import { S, signedIn } from '../../core/state'
import { toast } from '../../core/ui/toast'
import { E2EE } from './e2ee'
import { e2eeEvent } from './key-events'
import { KG } from './key-guard'
import { keyOpened, showOpened } from './key-opened'
import { ownName, sureAuthParams, type AuthParams } from '../sign-in/login-proof'

/** A copy that an earlier password or recovery code still opens. */
interface EarlierCopy {
  pub: string
  v1?: string
  v2?: string
  rc?: string
  rc_salt?: string
}
export interface AccountCopies {
  pub?: string
  priv_wrapped?: string | null
  priv_v2?: string | null
  old?: EarlierCopy[]
}

/** "old": only earlier keys opened. "offline": nobody knows whether the password or code is right. */
export type Unlocked = 'ok' | 'old' | 'bad' | 'nobackup' | 'offline'

const MOST_EARLIER = 6

const tried = (opening: Promise<JsonWebKey>): Promise<JsonWebKey | null> => opening.catch(() => null)

/** `accepted`: the server has just taken this password at a sign-in, under the name that is known here. */
export async function unlockWithPassword(password: string, accepted = false): Promise<Unlocked> {
  if (!signedIn() || !KG.supported) return 'bad'
  const { id, username } = S.me!
  let params: AuthParams, account: AccountCopies
  try {
    params = await sureAuthParams(accepted ? username : await ownName())
    account = await askTwice(() => api<AccountCopies>('/e2ee/me'))
  } catch {
    return 'offline'
  }
  if (!account.priv_v2 && !account.priv_wrapped && !account.old?.length) return 'nobackup'

  // Accounts from before the proof have no salt, only copies straight under the password.
  const derived = params.salt ? await KG.fromPassword(password, params.salt).catch(() => null) : null
  const open = async (v2?: string | null, v1?: string | null, typed = password): Promise<JsonWebKey | null> =>
    (derived && v2 && (await tried(KG.unwrap(derived.kek, v2)))) || (v1 ? tried(E2EE.unlockV1(v1, typed)) : null)
  let current = await open(account.priv_v2)
  for (const typed of spellings(password)) current ??= await open(null, account.priv_wrapped, typed)
  const { key, earlier } = await withEarlier(id, account, current, copy => open(copy.v2, copy.v1))

  if (S.me?.id !== id) return 'offline'
  if (!key || !(await E2EE.adoptPriv(key, account.pub, id))) return notOpened(earlier)
  e2eeEvent('unlocked', 'password')
  keyOpened()
  return 'ok'
}

/** The older copy is sealed under the password as it was typed then, perhaps on another keyboard. */
function spellings(password: string): Set<string> {
  const folded = KG.norm(password)
  return new Set([password, folded, folded.replace(/\d/g, digit => '۰۱۲۳۴۵۶۷۸۹'[Number(digit)]!)])
}

/** The current key if it is there or among the earlier copies; keys that the account has replaced stay here for their messages. */
async function withEarlier(
  uid: number,
  { pub, old = [] }: AccountCopies,
  key: JsonWebKey | null,
  open: (copy: EarlierCopy) => Promise<JsonWebKey | null>,
): Promise<{ key: JsonWebKey | null; earlier: boolean }> {
  let earlier = false
  for (const copy of old.slice(0, MOST_EARLIER)) {
    if (key && copy.pub === pub) continue
    const opened = await open(copy)
    if (!opened) continue
    if (copy.pub === pub) key = opened
    else if (await E2EE.addOld(opened, uid)) earlier = true
  }
  return { key, earlier }
}

function notOpened(earlier: boolean, how?: 'code'): 'old' | 'bad' {
  e2eeEvent(earlier ? 'old_opened' : 'unlock_failed', how)
  if (earlier) showOpened()
  return earlier ? 'old' : 'bad'
}

/** Opens the key with a password whose salt the caller has; null when anything fails. */
export async function openKeyWith(password: string, salt: string): Promise<JsonWebKey | null> {
  try {
    const id = S.me!.id
    const account = await api<AccountCopies>('/e2ee/me')
    if (!account.pub) return null
    const { kek } = await KG.fromPassword(password, salt)
    const key =
      (account.priv_v2 && (await tried(KG.unwrap(kek, account.priv_v2)))) ||
      (account.priv_wrapped && (await tried(E2EE.unlockV1(account.priv_wrapped, password))))
    return key && S.me?.id === id && (await E2EE.adoptPriv(key, account.pub, id)) ? key : null
  } catch {
    return null /* the caller goes on without the key */
  }
}

export async function openWithCode(code: string): Promise<Unlocked> {
  if (!signedIn() || !KG.supported) return 'bad'
  const { id } = S.me!
  let copy: { blob?: string; salt?: string }
  try {
    copy = await api<typeof copy>('/e2ee/recovery-code')
  } catch {
    return 'offline'
  }
  const account = await api<AccountCopies>('/e2ee/me').catch((): AccountCopies => ({}))
  const open = async (salt?: string, blob?: string): Promise<JsonWebKey | null> =>
    salt && blob ? tried(KG.fromCode(code, salt).then(({ kek }) => KG.unwrap(kek, blob))) : null
  const { key, earlier } = await withEarlier(id, account, await open(copy.salt, copy.blob), old =>
    open(old.rc_salt, old.rc),
  )

  if (S.me?.id !== id) return 'offline'
  if (!key || !(await E2EE.adoptPriv(key, account.pub, id))) {
    if (earlier) toast('با این کدِ قبلی، پیام‌های قدیمی‌ات باز شدند ✅')
    return notOpened(earlier, 'code')
  }
  e2eeEvent('unlocked', 'code')
  keyOpened()
  return 'ok'
}
