// How a secret chat ends here, and what was missed of all of them.
import { forgetSecretChat, loadSecretChats } from './list'
import { rejected } from './rejected'
import { app } from '../../core/app'
import { S } from '../../core/state'
import { toast } from '../../core/ui/toast'

/** Refuses an invitation, takes one's own back, or deletes the chat; always for both sides. */
export async function rejectSecretChat(chatId: number): Promise<void> {
  // A silent server holds up nothing here: whoever deletes such a chat may be in a hurry.
  void rejected.add(chatId)
  await forgetSecretChat(chatId)
  toast('چتِ مخفی حذف شد')
  if (S.activeChat?.id === chatId) app.closeChat()
}

/** The link is back: what it would have told of secret chats was missed. */
export async function catchUpSecretChats(): Promise<void> {
  const open = S.activeChat?.id ?? 0
  const before = S.secret!.get(open)?.state
  await loadSecretChats(2)
  if (before && S.activeChat?.id === open && S.secret!.has(open) && S.secret!.get(open)!.state !== before)
    await app.openChat(open)
}
