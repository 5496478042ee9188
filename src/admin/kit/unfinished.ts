// What was being written when a page was killed or reloaded stands there again when its form is opened.
import { $, $$ } from '../../core/dom'
import { toast } from '../../core/ui/toast'
import { leaveWords, leftIn } from './left-words'
import { admListFill, admListVal } from './list-editor'
import type { KitOverlay } from './state'

interface Written {
  id: string
  value: string
}

/** What runs from left to right is a sum, an address or a secret: none of these is worth a copy. */
const fieldsOf = (overlay: Element): Written[] =>
  $$<HTMLInputElement>('input[id], textarea[id]', overlay).filter(
    field => field.dir !== 'ltr' && !field.matches('[type="file"]') && !field.closest('[data-noguard]'),
  )

/** Rows come and go, so a list is kept whole. */
const listsOf = (overlay: Element): Written[] =>
  $$('.adm-list', overlay).map(({ id }) => ({
    id,
    get value() {
      return JSON.stringify(admListVal(id))
    },
    set value(rows) {
      admListFill(id, JSON.parse(rows))
    },
  }))

/** Call it once the form is drawn. `form` names the form and its subject. With `has` the words were on screen all along, and no notice says that they came back. */
export function keepWords(overlay: KitOverlay, form: string, has = false): void {
  const written = (): Written[] => [...fieldsOf(overlay), ...listsOf(overlay)]
  const drawn = Object.fromEntries(written().map(({ id, value }) => [id, value]))
  const left = leftIn(form)
  overlay._words = form
  overlay.addEventListener('input', () => {
    leaveWords(
      form,
      Object.fromEntries(
        written()
          .filter(({ id, value }) => value !== (drawn[id] ?? ''))
          .map(({ id, value }) => [id, [drawn[id] ?? '', value]]),
      ),
    )
  })
  // What somebody else has written there since stays.
  const back = written().filter(({ id, value }) => left[id]?.[0] === value)
  for (const one of back) one.value = left[one.id]![1]
  for (const { id } of back) $(`#${CSS.escape(id)}`, overlay)!.dispatchEvent(new Event('input', { bubbles: true }))
  if (back.length && !has) toast('نوشتهٔ ناتمامت برگشت')
}
