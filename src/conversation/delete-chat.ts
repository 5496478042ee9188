// Taking a private chat away, from one's own list or for both.
import { named } from './chat-flows'
import type { Chat } from '../chats/types'
import { app } from '../core/app'
import { api } from '../core/net/api'
import { S } from '../core/state'
import { guard } from '../core/ui/guard'
import { askConfirm } from '../core/ui/questions'
import { toast } from '../core/ui/toast'

export async function deleteDmFlow(chat: Chat): Promise<void> {
  const answer = await askConfirm({
    title: 'حذف گفتگو',
    body: 'گفتگو از فهرست شما حذف می‌شود.',
    check: `برای ${named(chat)} هم حذف شود`,
    ok: 'حذف',
    danger: true,
  })
  if (!answer) return
  if (answer.check) {
    if (await app.deleteForAll(chat.id)) toast('گفتگو برای هر دو طرف حذف شد')
    return
  }
  if (!(await guard(() => api(`/chats/${chat.id}/leave`, { method: 'POST' }), 'حذف نشد'))) return
  if (S.activeChat?.id === chat.id) app.closeChat()
  app.unlist(chat.id)
  toast('گفتگو از فهرست شما حذف شد')
}

export async function deleteSecretFlow(chat: Chat): Promise<void> {
  if (
    await askConfirm({
      title: 'حذف چت مخفی',
      body: 'این چت مخفی و کلیدش برای هر دو طرف برای همیشه پاک می‌شود.',
      ok: 'حذف',
      danger: true,
    })
  )
    await app.rejectSecretChat(chat.id)
}
