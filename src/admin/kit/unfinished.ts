// What was being written when a page was killed or reloaded stands there again when its form is opened.
import { $$ } from '../../core/dom'
import { toast } from '../../core/ui/toast'
import { leaveWords, leftIn } from './left-words'
import { admListFill, admListVal } from './list-editor'
import { CHOICES } from './renewing'
import type { KitOverlay } from './state'
import { heldIn, putInto } from './values'

interface Written {
  id: string
  value: string
}

const inControl = (control: HTMLElement): Written => ({
  id: control.id,
  get value() {
    return heldIn(control)
  },
  set value(value) {
    putInto(control, value)
  },
})

/** What runs from left to right is a sum, an address or a secret: none of these is worth a copy. */
const fieldsOf = (overlay: Element): Written[] =>
  $$('input[id], textarea[id]', overlay)
    .filter(field => field.dir !== 'ltr' && !field.matches('[type="file"]') && !field.closest('[data-noguard]'))
    .map(inControl)

/** Rows come and go, so a list is kept whole. */
const listsOf = (overlay: Element): Written[] =>
  $$('.adm-list', overlay).map(list => ({
    id: list.id,
    get value() {
      return JSON.stringify(admListVal(list.id))
    },
    set value(rows) {
      admListFill(list.id, JSON.parse(rows))
      list.dispatchEvent(new Event('input', { bubbles: true }))
    },
  }))

/** Whom the words are for, say. */
const choicesOf = (overlay: Element): Written[] =>
  $$(`select, ${CHOICES}`, overlay)
    .filter(choice => choice.id && !choice.closest('[data-noguard], .adm-list'))
    .map(inControl)

/** Call it once the form is drawn. `form` names the form and its subject. With `has` the words were on screen all along, and no notice says that they came back. */
export function keepWords(overlay: KitOverlay, form: string, has = false): void {
  const written = (): Written[] => [...fieldsOf(overlay), ...listsOf(overlay)]
  const drawn = Object.fromEntries([...written(), ...choicesOf(overlay)].map(({ id, value }) => [id, value]))
  const left = leftIn(form)
  overlay._words = form
  const changed = (all: Written[]): [string, [before: string, now: string]][] =>
    all.filter(({ id, value }) => value !== (drawn[id] ?? '')).map(({ id, value }) => [id, [drawn[id] ?? '', value]])
  const keep = (): void => {
    const words = changed(written())
    // A choice without words would come back unseen.
    leaveWords(form, Object.fromEntries(words.length ? [...words, ...changed(choicesOf(overlay))] : []))
  }
  for (const kind of ['input', 'adm-change']) overlay.addEventListener(kind, keep)
  // What somebody else has written there since stays.
  const isAsLeft = ({ id, value }: Written): boolean => left[id]?.[0] === value
  const back = written().filter(isAsLeft)
  if (!back.length) return
  for (const one of [...choicesOf(overlay).filter(isAsLeft), ...back]) one.value = left[one.id]![1]
  if (!has) toast('نوشتهٔ ناتمامت برگشت')
}
