// Deleting what a sheet is about.
import { api } from '../../core/net/api'
import { untilGone } from '../../core/net/until-gone'
import { toast } from '../../core/ui/toast'
import { admSnap } from './guard'
import { admDanger } from './pieces'
import { insist, tellAdmin } from './save'
import { admBack, admClose } from './stack'
import { ADM, type KitOverlay } from './state'

/** What is gone already, by a request whose answer got lost or by somebody else, is as good as deleted. */
export async function admDrop(path: string): Promise<void> {
  await untilGone(insist(() => api(path, { method: 'DELETE' })))
}

/** Asks first; afterwards leaves the sheet with whatever was typed into it. */
export async function admRemove(
  button: HTMLButtonElement,
  path: string,
  question: Parameters<typeof admDanger>[0],
  gone: string,
): Promise<void> {
  if (!(await admDanger(question)) || button.disabled) return
  button.disabled = true
  try {
    await admDrop(path)
    toast(gone)
    const overlay = button.closest<KitOverlay>('.sheet-overlay')
    if (overlay?.isConnected) {
      admSnap(overlay)
      ;(ADM.stack.length ? admBack : admClose)()
    }
  } catch (failure) {
    tellAdmin(failure, 'حذف نشد')
  }
  button.disabled = false
}
