// What happens to a chat as a whole.
import { gone } from './secrecy'
import type { Chat } from '../types'
import { changeChat, unlist } from '../known-chats'
import { renderChatList } from '../list'
import { dropNotices } from '../notices'
import { endChat, refreshChats } from '../refresh'
import { hasWords, isChatOver } from '../words-left'
import { app } from '../../core/app'
import { S } from '../../core/state'
import { toast } from '../../core/ui/toast'

const CHANGED = [
  'title',
  'description',
  'avatar',
  'is_public',
  'members_can_post',
  'members_can_media',
  'my_role',
] as const satisfies (keyof Chat)[]
/** What the user has decided for themselves, on another device. */
const MARKED = ['muted', 'archived', 'chat_pinned'] as const satisfies (keyof Chat)[]

export function updated({ chat_id, ...told }: { chat_id: number } & Partial<Chat>): void {
  // Whose secret chat it is, the device knows.
  const names = app.isSecret(chat_id) ? MARKED : [...CHANGED, ...MARKED]
  const fields: Partial<Chat> = Object.fromEntries(names.filter(name => name in told).map(name => [name, told[name]]))
  changeChat(chat_id, fields)
  renderChatList()
  // Whoever changed it has the new name in the record already, but not yet on the screen.
  if (S.activeChat?.id === chat_id) app.drawChatHead()
}

export async function added({ title, type }: Pick<Chat, 'title' | 'type'>): Promise<void> {
  await refreshChats()
  toast(`به ${type === 'channel' ? 'کانالِ' : 'گروهِ'} «${title || ''}» اضافه شدید`)
}

export async function removed({ chat_id, reason }: { chat_id: number; reason: string }): Promise<void> {
  if (app.isSecret(chat_id))
    return reason === 'left' ? app.secretChatGone(chat_id, 'by oneself') : gone({ id: chat_id })
  // On another device of one's own it may have been deleted, or only taken from the list.
  if (reason === 'left') {
    unlist(chat_id)
    void isChatOver(chat_id).then(over => {
      if (over) void endChat(chat_id)
    })
  }
  // At once: whoever writes to the same person now begins anew.
  else void endChat(chat_id)
  if (S.activeChat?.id === chat_id) {
    // Whoever left it on another device knows.
    if (reason !== 'left') toast(reason === 'removed' ? 'مدیرِ گفتگو شما را از آن حذف کرد' : 'این گفتگو حذف شد')
    if (!(await hasWords(chat_id)) && S.activeChat?.id === chat_id) {
      // Its page, or that of somebody in it, may lie above.
      app.closeProfileOverlay()
      app.closeChat()
    }
  }
}

export async function cleared({ chat_id }: { chat_id: number }): Promise<void> {
  dropNotices(chat_id)
  changeChat(chat_id, { last_message: null, unread: 0 })
  await app.forgetChatHistory(chat_id)
}

export function scheduledFailed({ error }: { error?: string }): void {
  toast(`پیامِ زمان‌بندی‌شده فرستاده نشد${error ? ` — ${error}` : ''}`)
}
