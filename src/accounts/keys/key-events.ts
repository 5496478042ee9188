import { api } from '../../core/net/api'
import { askTwice } from '../../core/net/ask-twice'
import { app } from '../../core/app'
import { Explained } from '../../core/failures'
import { S, signedIn } from '../../core/state'
import { toast } from '../../core/ui/toast'
import { E2EE } from './e2ee'
import type { AccountCopies } from './unlock'

declare module '../../core/state' {
  interface State {
    /** A fresh key is being swapped in here; the server's notice of it isn't about another device. */
    _rotating?: boolean
  }
}

const REPLACED = 'کلیدِ رمزنگاریِ حسابت روی دستگاهِ دیگری عوض شده — برای خواندنِ پیام‌های تازه، رمزت را وارد کن'

/** The account's key, for sealing a copy. One that was replaced elsewhere would take the place of the new one's only copy. */
export async function keyToSeal(password?: string): Promise<JsonWebKey | null> {
  if (!E2EE.ready()) return null
  const holds = await E2EE.holdsAccountKey((path, options) => askTwice(() => api(path, options)))
  if (holds === null) throw new Explained('به سرور نرسیدیم — اینترنت را چک کن و دوباره بزن')
  if (!holds) await takeNewKey(password)
  return E2EE.exportPriv()
}

/** The account's key was replaced on another device. The old one stays, to open what was sealed for it. */
async function takeNewKey(password?: string): Promise<void> {
  await E2EE.retire()
  S.e2eeReady = false
  await app.e2eeSetup(password)
}

/** Tells the staff's log how opening the key went on this device; never a password, never content. */
export function e2eeEvent(
  kind: 'locked' | 'unlocked' | 'old_opened' | 'unlock_failed',
  how?: 'password' | 'code',
): void {
  api('/e2ee/event', { method: 'POST', body: { kind, ...(how && { how }) } }).catch(() => {
    /* a lost report changes nothing here */
  })
}

/**
 * Is the key on this device still the account's? One that was replaced elsewhere looks ready at every start,
 * while nothing new would open with it. True when it is, but no other device could get it: the server has no sealed copy.
 * Right after a sign-in its `password` opens the new one.
 */
export async function e2eeCheckIdentity(password?: string): Promise<boolean> {
  if (!signedIn() || S._rotating) return false
  let account: AccountCopies = {}
  const holds = await E2EE.holdsAccountKey(async (path, options) => (account = await api<AccountCopies>(path, options)))
  if (holds !== false || S._rotating) return !!holds && !account.priv_v2 && !account.priv_wrapped
  await takeNewKey(password)
  // Another tab may have stored the new key already: then there is nothing to type.
  if (!S.e2eeReady && signedIn()) toast(REPLACED)
  return false
}
