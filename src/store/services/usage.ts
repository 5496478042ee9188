// What the VPN panels say of the services in a list: a gauge and a line on each card.
import { $ } from '../../core/dom'
import { faNum } from '../../core/format'
import { S } from '../../core/state'
import { gbText } from '../home/gauges'
import { held } from '../home/switch-state'
import { gbOf, liveDaysLeft, readService, type ServiceLive } from '../records'

/** Of the card's half circle. */
export const ARC_LENGTH = 53.4
const LOW = 0.12

/** Whose panels were asked since the list was opened: drawing it anew asks nothing. */
const asked = new Set<number>()

/** Somebody opens a list of services: every card it shows asks again. */
export function askAnew(): void {
  asked.clear()
}

/** Says on a service's card what is left: at once as it was last heard, then as its panel says now. Without live figures the card keeps the words of its plan. */
export async function fillConfigRing(id: number): Promise<void> {
  showUsage(id, S.homeUsage?.[id])
  if (asked.has(id)) return
  asked.add(id)
  const answer = await readService(id).catch(() => undefined)
  showUsage(id, answer?.live)
}

/** Also for who has just read it for something else. */
export function showUsage(id: number, live: ServiceLive | null | undefined): void {
  if (!live) return
  ;(S.homeUsage ??= {})[id] = live
  const card = $(`.service[data-service="${id}"]`)
  if (!card) return
  const { totalGB: total, used } = live
  const part = total > 0 ? Math.min(1, Math.max(0, (total - used) / total)) : 1
  $('.service-ring .fill', card)!.setAttribute('stroke-dashoffset', (ARC_LENGTH * (1 - part)).toFixed(1))
  $('.service-ring', card)!.classList.toggle('is-low', total > 0 && part <= LOW)
  $('.row-line', card)!.textContent = leftText(live)
}

export function leftText(live: ServiceLive): string {
  const volume = live.totalGB > 0 ? Math.max(0, gbOf(live.totalGB - live.used)) : null
  const days = liveDaysLeft(live)
  const volumeWords = volume === null ? 'حجم نامحدود' : volume > 0 ? `${gbText(volume)} گیگ` : 'حجم تمام شد'
  const dayWords = days === null ? 'بدون انقضا' : days > 0 ? `${faNum(days)} روز` : 'زمان تمام شد'
  return volume && days ? `${volumeWords} و ${dayWords} مانده` : `${volumeWords} · ${dayWords}`
}

/** Renewed, or switched off or on: what was read of it no longer holds. */
export function forgetUsage(id: number): void {
  asked.delete(id)
  delete S.homeUsage?.[id]
  // Null and not undefined, which would mean "being read": nobody may be reading them.
  if (held.live?.id === id) held.live = { id, figures: null }
}

declare module '../../core/state' {
  interface State {
    /** What the panels last said of the services, by id. */
    homeUsage?: Record<number, ServiceLive>
  }
}
