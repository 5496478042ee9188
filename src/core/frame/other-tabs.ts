import { LOGOUT_PENDING } from '../net/ended-session'
import { ACCOUNTS, ROSTER } from '../net/roster'
import { S } from '../state'

/**
 * A browser holds one login for all its tabs. When another tab changes it, this one would go on under the new person's
 * name: their chats in the old one's copies, and waiting messages sent by the wrong sender.
 */
export function followOtherTabs(): void {
  addEventListener('storage', ({ key, newValue }) => {
    const signedOut = key === LOGOUT_PENDING && !!newValue
    const signedIn = key === ROSTER && !!newValue && ACCOUNTS.list()[0]?.uid !== S.me?.id
    if (!signedOut && !signedIn) return
    S.socket?.disconnect()
    location.reload()
  })
}
