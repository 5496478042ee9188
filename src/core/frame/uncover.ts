import { $ } from '../dom'
import { uiConfirm } from '../ui/questions'
import { closeOverPages } from './layers'

/** What lies over the screen gives way to where a tapped notice leads; what is being prepared for sending, only if its maker says so. */
export async function uncover(open: () => unknown): Promise<void> {
  const work = $<HTMLElement & { _close(): void }>('#mcOv:not(.leaving), #storyCreator:not(.leaving)')
  if (work) {
    if (!(await uiConfirm('این هنوز فرستاده نشده — دور ریخته شود؟', { ok: 'دور بریز', danger: true }))) return
    work._close()
  }
  closeOverPages()
  await open()
}
