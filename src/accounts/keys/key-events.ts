import { api } from '../../core/net/api'
import { app } from '../../core/app'
import { S, signedIn } from '../../core/state'
import { toast } from '../../core/ui/toast'
import { E2EE } from './e2ee'

declare module '../../core/state' {
  interface State {
    /** A fresh key is being swapped in here; the server's notice of it isn't about another device. */
    _rotating?: boolean
  }
}

const REPLACED = 'کلیدِ رمزنگاریِ حسابت روی دستگاهِ دیگری عوض شده — برای خواندنِ پیام‌های تازه، رمزت را وارد کن'

/** Tells the staff's log how opening the key went on this device; never a password, never content. */
export function e2eeEvent(kind: 'locked' | 'unlocked' | 'old_opened' | 'unlock_failed', how?: 'password' | 'code'): void {
  api('/e2ee/event', { method: 'POST', body: { kind, ...how && { how } } }).catch(() => { /* a lost report changes nothing here */ })
}

/**
 * Is the key on this device still the account's? One that was replaced elsewhere looks ready at every start,
 * while nothing new would open with it.
 */
export async function e2eeCheckIdentity(): Promise<void> {
  if (!signedIn() || S._rotating) return
  if (await E2EE.holdsAccountKey(api) !== false || S._rotating) return
  await E2EE.retire()
  S.e2eeReady = false
  await app.e2eeSetup()
  // Another tab may have stored the new key already: then there is nothing to type.
  if (!S.e2eeReady && signedIn()) toast(REPLACED)
}
