// What this phone keeps of its request for a new password.
import { deviceMemory } from '../../core/device'

export const PW_HELP = 'pw_help'
const PENDING_FOR = 14 * 86_400_000

export interface HelpTicket {
  username: string
  ticket: string
  priv: JsonWebKey
  at: number
  /** Nobody knows yet whether the request has reached the server. */
  unsure?: boolean
}

export function pwHelpPending(): HelpTicket | null {
  const kept = deviceMemory.json<Partial<HelpTicket>>(PW_HELP)
  return kept?.ticket && kept.priv && Date.now() - (kept.at ?? 0) < PENDING_FOR ? (kept as HelpTicket) : null
}

export function pwHelpForget(): void {
  deviceMemory.del(PW_HELP)
}
