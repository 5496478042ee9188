// What was sought in a list holds when one comes back to it.
import { $, $$ } from '../../core/dom'
import type { ADM } from './state'

export function soughtIn(overlay: Element): typeof ADM.sought {
  return $$<HTMLInputElement>('input[type="search"][id]', overlay).map(({ id, value }) => [id, value] as const)
}

export function seekAgain(panel: Element, sought: typeof ADM.sought): void {
  for (const [id, words] of sought) {
    const field = $<HTMLInputElement>(`#${CSS.escape(id)}`, panel)
    if (!field || field.value === words) continue
    field.value = words
    field.dispatchEvent(new Event('input', { bubbles: true }))
  }
}
