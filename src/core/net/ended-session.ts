import { app } from '../app'
import type { AppConfig } from '../config'
import { tabMemory } from '../device'
import { S } from '../state'
import { toast } from '../ui/toast'
import type { Snapshot } from './copies'
import { briefly, offChange } from './offline'

/** While it is there the next start ends the login on the server and shows nobody signed in until that has worked. */
export const LOGOUT_PENDING = 'logout_pending'

/** Who is being taken off this device: what the app had no time for before it was closed is done by the next start. */
export const LEAVING = 'leaving'

const LEFT_AT = 'session_left_at'
const UNTOLD = 'session_end_untold'
const HOUR = 3_600_000

/**
 * Reloads the page, which then starts without the ended session.
 * True when it does. Once an hour at most: a server that refuses a session it still knows would reload the page for ever.
 */
export function leaveEndedSession(): boolean {
  if (Date.now() - Number(tabMemory.get(LEFT_AT)) < HOUR || !tabMemory.set(LEFT_AT, String(Date.now()))) return false
  tabMemory.set(UNTOLD, '1')
  void briefly(forgetWhoLeaves()).then(() => location.reload())
  return true
}

/** On a slow line, or without one, the next start opens from the copy. Whoever has taken the phone must find nobody in it. */
function forgetWhoLeaves(): Promise<boolean> {
  return offChange<Snapshot<AppConfig>>('kv', 'boot:config', copy =>
    copy?.v.me && copy.v.me.id === S.me?.id ? { ...copy, v: { ...copy.v, me: undefined } } : undefined,
  )
}

/** Whoever was signed out from elsewhere, or by staff, reads why they are a guest now; once. */
export function sayWhySignedOut(): void {
  if (!S.guest || !tabMemory.get(UNTOLD)) return
  tabMemory.del(UNTOLD)
  toast('ورودت در این دستگاه پایان یافت — برای ادامه دوباره وارد شو', {
    onTap: () => app.authSheet('account', undefined, 'login'),
  })
}

/** A new session may end at any time, however short ago the last one did. */
export function sessionBegan(): void {
  tabMemory.del(LEFT_AT)
}
