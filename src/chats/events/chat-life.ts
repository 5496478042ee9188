// What happens to a chat as a whole.
import type { Chat } from '../types'
import { patchChat } from '../list'
import { outdateChats, refreshChats } from '../refresh'
import { app } from '../../core/app'
import { S } from '../../core/state'
import { toast } from '../../core/ui/toast'

export function updated({ chat_id, title, description, avatar, is_public }:
  { chat_id: number } & Pick<Chat, 'title' | 'description' | 'avatar' | 'is_public'>): void {
  outdateChats()
  patchChat(chat_id, { title, description, avatar, is_public })
  if (S.activeChat?.id === chat_id) app.drawChatHead()
}

export async function added({ title, type }: Pick<Chat, 'title' | 'type'>): Promise<void> {
  await refreshChats()
  toast(`به ${type === 'channel' ? 'کانالِ' : 'گروهِ'} «${title || ''}» اضافه شدید`)
}

export function removed({ chat_id, reason }: { chat_id: number; reason: string }): void {
  if (S.activeChat?.id === chat_id) {
    app.closeChat()
    toast(reason === 'removed' ? 'مدیرِ گفتگو شما را از آن حذف کرد' : 'این گفتگو حذف شد')
  }
  void refreshChats()
}

export async function cleared({ chat_id }: { chat_id: number }): Promise<void> {
  await app.forgetChatHistory(chat_id)
  void refreshChats()
}

export function scheduledFailed({ error }: { error?: string }): void {
  toast(`پیامِ زمان‌بندی‌شده فرستاده نشد${error ? ` — ${error}` : ''}`)
}
