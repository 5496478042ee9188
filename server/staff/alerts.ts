// What staff should hear of at once: it is kept until they have looked, and told on their open pages.
import { everybody } from '../accounts/accounts'
import { seconds } from '../ground/clock'
import { tell } from '../ground/realtime'
import { table } from '../ground/state'
import { countsFor } from './needs'

export interface Alert { id: number; kind: string; text: string; created_at: number; seen: boolean; user_id?: number }

export const alerts = table('alerts', () => ({ last: 0, list: {} as Record<number, Alert> }))
countsFor('alerts', () => Object.values(alerts.list).filter(({ seen }) => !seen).length)
const KEPT = 500

/** `kind` is its family, such as "panel", "disk" or "money". */
export function alertStaff(kind: string, title: string, text: string, userId?: number): void {
  const id = ++alerts.last
  alerts.list[id] = { id, kind, text, created_at: seconds(), seen: false, ...userId && { user_id: userId } }
  delete alerts.list[id - KEPT]
  tell(everybody().filter(({ role }) => role === 'admin').map(({ id }) => id), 'admin:alert', { title, body: text })
}
