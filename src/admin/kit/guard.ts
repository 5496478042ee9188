// Nothing typed is lost without a question.
import { $$ } from '../../core/dom'
import { uiConfirm } from '../../core/ui/questions'
import { openSheet, type KitOverlay } from './state'
import { forgetWords } from './left-words'

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement

const controlsIn = (root: Element): HTMLElement[] =>
  $$('input, select, textarea, [data-v]', root).filter(
    element => !element.closest('[data-noguard]') && !element.matches('input[type="file"]'),
  )

function heldBy(control: HTMLElement): string {
  if (!control.matches('input, select, textarea')) return `v${control.dataset.v}`
  return control.matches('[type="checkbox"], [type="radio"]')
    ? (control as HTMLInputElement).checked
      ? '1'
      : '0'
    : (control as Field).value
}

const BETWEEN = '\u0001'
/** All that a form holds, as one text to compare. */
export function admDirtySnapshot(root?: Element | null): string {
  return root ? controlsIn(root).map(heldBy).join(BETWEEN) : ''
}

/** What was changed since the form was drawn or saved; nothing when rows have come or gone. */
export function changedIn(overlay: KitOverlay): HTMLElement[] | undefined {
  if (!admIsDirty(overlay)) return []
  const controls = controlsIn(overlay.firstElementChild!)
  const before = overlay._snap!.split(BETWEEN)
  return controls.length === before.length
    ? controls.filter((control, at) => heldBy(control) !== before[at])
    : undefined
}

/** Notes how the form stands now. Once that is saved, calling the answer makes it count as unchanged; what was typed since doesn't. */
export function noteForm(overlay: KitOverlay, form: Element = overlay): () => void {
  const snap = admDirtySnapshot(overlay.firstElementChild)
  const fields = $$<HTMLInputElement | HTMLTextAreaElement>('input:not([type="file"]), textarea', form)
  const words = fields.map(({ value }) => value)
  return () => {
    if (form === overlay) overlay._snap = snap
    fields.forEach((field, at) => {
      field.defaultValue = words[at]!
    })
  }
}

/** The form as it stands now counts as unchanged. */
export function admSnap(overlay?: KitOverlay | null): void {
  if (overlay) noteForm(overlay)()
}

export function admIsDirty(overlay?: KitOverlay | null): boolean {
  return overlay?._snap !== undefined && admDirtySnapshot(overlay.firstElementChild) !== overlay._snap
}

/** Changes that a way out would lose. */
export function holdsChanges(overlay?: KitOverlay | null): boolean {
  return !!overlay?._adm && !!overlay._guard && admIsDirty(overlay)
}

/** True: leave, and lose them. */
export async function admAskDiscard(): Promise<boolean> {
  const leave = await uiConfirm('تغییرات ذخیره نشده:\n\nاگر الان بیرون بروی، چیزهایی که نوشتی پاک می‌شود.', {
    ok: 'بیرون برو',
    cancel: 'بمان',
    danger: true,
  })
  if (leave) forgetWords(openSheet())
  return leave
}
