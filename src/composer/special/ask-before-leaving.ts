import { $, $$ } from '../../core/dom'
import { uiConfirm } from '../../core/ui/questions'
import { closeSheet, type SheetOverlay } from '../../core/ui/sheet'

/** Back comes easily, and would take along what was just written into a sheet that is all words: it asks first. What stood there from the start, or is on its way, is no loss. */
export function askBeforeLeaving(panel: HTMLElement): void {
  const overlay = panel.parentElement as SheetOverlay
  const leave = async (): Promise<void> => {
    const written =
      !$('.sheet-go:disabled', panel) &&
      $$<HTMLInputElement>('textarea, input:not([type])', panel).some(
        ({ value, defaultValue }) => value.trim() && value !== defaultValue,
      )
    if (
      (!written || (await uiConfirm('چیزی که نوشتی دور ریخته شود؟', { ok: 'دور بریز', danger: true }))) &&
      panel.isConnected
    )
      closeSheet()
  }
  overlay._back = () => void leave()
  overlay.onclick = ({ target }) => {
    if (target === overlay) void leave()
  }
}
