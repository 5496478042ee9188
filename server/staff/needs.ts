// What waits for staff. Each room counts its own; the dashboard, the badge and the tools read the same numbers.

export type Queue = 'topups' | 'tickets' | 'reports' | 'resellers' | 'services' | 'recovery' | 'alerts' | 'panels_down'

const counts: Partial<Record<Queue, () => number>> = {}

export function countsFor(queue: Queue, count: () => number): void {
  counts[queue] = count
}

export function needs(): Record<Queue | 'total', number> {
  const of = (queue: Queue): number => counts[queue]?.() ?? 0
  const all = {
    topups: of('topups'),
    tickets: of('tickets'),
    reports: of('reports'),
    resellers: of('resellers'),
    services: of('services'),
    recovery: of('recovery'),
    alerts: of('alerts'),
    panels_down: of('panels_down'),
  }
  return { ...all, total: Object.values(all).reduce((sum, count) => sum + count, 0) }
}
