// Nothing typed is lost without a question.
import { $$ } from '../../core/dom'
import { uiConfirm } from '../../core/ui/questions'
import { openSheet, type KitOverlay } from './state'
import { forgetWords } from './left-words'

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement

/** All that a form holds, as one text to compare. */
export function admDirtySnapshot(root?: Element | null): string {
  if (!root) return ''
  return $$('input, select, textarea, [data-v]', root)
    .filter(element => !element.closest('[data-noguard]') && !element.matches('input[type="file"]'))
    .map(element => {
      if (!element.matches('input, select, textarea')) return `v${element.dataset.v}`
      return element.matches('[type="checkbox"], [type="radio"]') ? (element as HTMLInputElement).checked ? '1' : '0' : (element as Field).value
    }).join('\u0001')
}

/** The form as it stands now counts as unchanged. */
export function admSnap(overlay?: KitOverlay | null): void {
  if (overlay) overlay._snap = admDirtySnapshot(overlay.firstElementChild)
}

export function admIsDirty(overlay?: KitOverlay | null): boolean {
  return overlay?._snap !== undefined && admDirtySnapshot(overlay.firstElementChild) !== overlay._snap
}

/** Changes that a way out would lose. */
export function holdsChanges(overlay?: KitOverlay | null): boolean { return !!overlay?._adm && !!overlay._guard && admIsDirty(overlay) }

/** True: leave, and lose them. */
export async function admAskDiscard(): Promise<boolean> {
  const leave = await uiConfirm('تغییرات ذخیره نشده:\n\nاگر الان بیرون بروی، چیزهایی که نوشتی پاک می‌شود.', { ok: 'بیرون برو', cancel: 'بمان', danger: true })
  if (leave) forgetWords(openSheet())
  return leave
}
