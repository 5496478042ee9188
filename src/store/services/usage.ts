import { S } from '../../core/state'
import { held } from '../home/switch-state'
import { readService, type ServiceLive } from '../records'

/** What a service's panel says, for the gauges of a list: asked once. A lost connection doesn't count as an answer. */
export async function usageOf(id: number): Promise<ServiceLive | null> {
  const known = (S.homeUsage ??= {})
  if (known[id] !== undefined) return known[id]
  try {
    return (known[id] = (await readService(id)).live)
  } catch {
    return null
  }
}

/** Renewed, or switched off or on: what was read of it no longer holds. */
export function forgetUsage(id: number): void {
  delete S.homeUsage?.[id]
  // Null and not undefined, which would mean "being read": nobody may be reading them.
  if (held.live?.id === id) held.live = { id, figures: null }
}

declare module '../../core/state' {
  interface State {
    /** What the panels said of the services on screen, by id; null when they said nothing. */
    homeUsage?: Record<number, ServiceLive | null>
  }
}
