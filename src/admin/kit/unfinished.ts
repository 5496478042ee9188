// Words that a killed or reloaded page would take along: they stand there again when their form is opened.
import { deviceMemory } from '../../core/device'
import { $$ } from '../../core/dom'
import { S } from '../../core/state'
import { toast } from '../../core/ui/toast'
import type { KitOverlay } from './state'

type Fields = Record<string, [before: string, now: string]>
const DAY_MS = 86_400_000

function change(form: string, fields: Fields = {}): void {
  const place = `typed:${S.me?.id ?? 0}`, all = deviceMemory.json<Record<string, { at: number; fields: Fields }>>(place) ?? {}
  const others = Object.entries(all).filter(([name, { at }]) => name !== form && Date.now() - at < DAY_MS)
  const now = Object.fromEntries([...others, ...Object.keys(fields).length ? [[form, { at: Date.now(), fields }] as const] : []])
  if (Object.keys(now).length) deviceMemory.setJson(place, now)
  else if (form in all) deviceMemory.del(place)
}
const leftIn = (form: string): Fields => deviceMemory.json<Record<string, { fields: Fields }>>(`typed:${S.me?.id ?? 0}`)?.[form]?.fields ?? {}

/** What runs from left to right is a sum, an address or a secret: none of these is worth a copy. */
const fieldsOf = (overlay: Element): HTMLInputElement[] =>
  $$<HTMLInputElement>('input[id], textarea[id]', overlay).filter(field => field.dir !== 'ltr' && !field.matches('[type="file"]') && !field.closest('[data-noguard]'))

/** Once the form is drawn. `form` names it, and whom or what it is about. */
export function keepWords(overlay: KitOverlay, form: string): void {
  const drawn = Object.fromEntries(fieldsOf(overlay).map(({ id, value }) => [id, value])), left = leftIn(form)
  overlay._words = form
  overlay.addEventListener('input', () => {
    change(form, Object.fromEntries(fieldsOf(overlay).filter(({ id, value }) => value !== (drawn[id] ?? '')).map(({ id, value }) => [id, [drawn[id] ?? '', value]])))
  })
  // What somebody else has written there since stays.
  const back = fieldsOf(overlay).filter(({ id, value }) => left[id]?.[0] === value)
  for (const field of back) field.value = left[field.id]![1]
  for (const field of back) field.dispatchEvent(new Event('input', { bubbles: true }))
  if (back.length) toast('نوشتهٔ ناتمامت برگشت')
}

/** They were saved, or their writer has let them go. */
export function forgetWords(overlay?: KitOverlay | null): void { if (overlay?._words) change(overlay._words) }
