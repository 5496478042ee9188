import { serverNow } from '../../core/clock'
import { snapChange } from '../../core/net/copies'
import { held, pickRenewed } from '../home/switch-state'
import type { Service, ServiceList } from '../records'
import type { RenewalChoice } from './pending-renewal'

const DAY = 86_400
const HOUR = 3600

/** By itself, on another phone or by staff, since it was known like this. */
export function wasRenewed(now: Service, before: Pick<Service, 'expiry_at' | 'gb_left'>): boolean {
  const hasMore = now.gb_left! > before.gb_left!
  // Without an end, or while a pause moves it on, only the volume tells. Otherwise a list may just be behind on what was used.
  if (now.status === 'disabled') return hasMore
  return Math.abs((now.expiry_at ?? 0) - (before.expiry_at ?? 0)) > HOUR || (!now.expiry_at && hasMore)
}

function renewed(service: Service, { mode, gb = 0, days = 0 }: RenewalChoice): Service {
  const now = serverNow()
  const adds = mode === 'add'
  const end = adds ? service.expiry_at && Math.max(service.expiry_at, now) : days && now
  return {
    ...service,
    status: 'active',
    gb: adds ? service.gb + gb : gb,
    gb_left: adds ? (service.gb_left ?? 0) + gb : gb,
    used_up: false,
    days: adds ? (service.days ?? 0) + days : days,
    expiry_at: end ? end + days * DAY : null,
  }
}

/** Right after a renewal the line may die: then no old list calls the service ended, and keeps its owner from connecting. */
export async function noteRenewal(id: number, what: RenewalChoice): Promise<void> {
  const change = (services: Service[]): Service[] => services.map(one => (one.id === id ? renewed(one, what) : one))
  held.services &&= change(held.services)
  pickRenewed(id)
  await snapChange<ServiceList>('/services', list => ({ ...list, services: change(list.services) }))
}
