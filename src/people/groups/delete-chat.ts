import type { Chat } from '../../chats/types'
import { app } from '../../core/app'
import { api, ApiError } from '../../core/net/api'
import { S } from '../../core/state'
import { guard } from '../../core/ui/guard'
import { askConfirm } from '../../core/ui/questions'
import { toast } from '../../core/ui/toast'
import { kindWord } from '../kind'

/** Deletes the group or channel for everybody. */
export async function deleteChatFlow(chat: Chat): Promise<void> {
  const { id, title } = chat, kind = kindWord(chat)
  if (!await askConfirm({
    title: `حذف ${kind}`, body: `«${title}» برای همهٔ اعضا حذف می‌شود. این کار برگشت‌پذیر نیست.`, ok: 'حذف', danger: true,
  })) return
  if (!await guard(() => deleteChat(id), 'حذف نشد')) return
  app.closeProfileOverlay()
  if (S.activeChat?.id === id) app.closeChat()
  await app.refreshChats()
  toast(`${kind} حذف شد`)
}

/** One that isn't there any more was deleted by a request whose answer got lost. */
async function deleteChat(id: number): Promise<void> {
  try { await api(`/chats/${id}`, { method: 'DELETE' }) } catch (failure) {
    if (!(failure instanceof ApiError && failure.status === 404)) throw failure
  }
}
