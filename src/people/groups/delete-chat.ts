import type { Chat } from '../../chats/types'
import { app } from '../../core/app'
import { askConfirm } from '../../core/ui/questions'
import { toast } from '../../core/ui/toast'
import { kindWord } from '../kind'

/** Deletes the group or channel for everybody. */
export async function deleteChatFlow(chat: Chat): Promise<void> {
  const { id, title } = chat
  const kind = kindWord(chat)
  if (
    !(await askConfirm({
      title: `حذف ${kind}`,
      body: `«${title}» برای همهٔ اعضا حذف می‌شود. این کار برگشت‌پذیر نیست.`,
      ok: 'حذف',
      danger: true,
    }))
  )
    return
  if (!(await app.deleteForAll(id))) return
  app.closeProfileOverlay()
  toast(`${kind} حذف شد`)
}
