// Words that a killed or reloaded page would take along, by the form in which they were written.
import { deviceMemory } from '../../core/device'
import { S } from '../../core/state'
import type { KitOverlay } from './state'

type Fields = Record<string, [before: string, now: string]>
const DAY_MS = 86_400_000

export function leaveWords(form: string, fields: Fields = {}): void {
  const place = `typed:${S.me?.id ?? 0}`
  const all = deviceMemory.json<Record<string, { at: number; fields: Fields }>>(place) ?? {}
  const others = Object.entries(all).filter(([name, { at }]) => name !== form && Date.now() - at < DAY_MS)
  const now = Object.fromEntries([
    ...others,
    ...(Object.keys(fields).length ? [[form, { at: Date.now(), fields }] as const] : []),
  ])
  if (Object.keys(now).length) deviceMemory.setJson(place, now)
  else if (form in all) deviceMemory.del(place)
}
export const leftIn = (form: string): Fields =>
  deviceMemory.json<Record<string, { fields: Fields }>>(`typed:${S.me?.id ?? 0}`)?.[form]?.fields ?? {}

/** Forgets the words that were kept for a killed page: they were saved, or their writer has let them go. */
export function forgetWords(overlay?: KitOverlay | null): void {
  if (overlay?._words) leaveWords(overlay._words)
}
