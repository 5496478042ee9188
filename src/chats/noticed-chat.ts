// Where a tapped notice leads: into its chat.
import { app } from '../core/app'
import { $ } from '../core/dom'
import { uiConfirm } from '../core/ui/questions'

/** Beneath a picture or a story that is being prepared nobody would see the chat, and later nobody would know whether that was sent. */
export async function openNoticed(...place: [chatId: number, messageId?: number]): Promise<void> {
  const work = $<HTMLElement & { _close(): void }>('#mcOv:not(.leaving), #storyCreator:not(.leaving)')
  if (work) {
    if (!(await uiConfirm('این هنوز فرستاده نشده — دور ریخته شود؟', { ok: 'دور بریز', danger: true }))) return
    work._close()
  }
  await app.openChat(...place)
}
