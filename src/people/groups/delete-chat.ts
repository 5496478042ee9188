import type { Chat } from '../../chats/types'
import { app } from '../../core/app'
import { api } from '../../core/net/api'
import { untilGone } from '../../core/net/until-gone'
import { S } from '../../core/state'
import { guard } from '../../core/ui/guard'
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
  if (!(await guard(() => untilGone(api(`/chats/${id}`, { method: 'DELETE' })), 'حذف نشد'))) return
  app.closeProfileOverlay()
  if (S.activeChat?.id === id) app.closeChat()
  await app.refreshChats()
  toast(`${kind} حذف شد`)
}
