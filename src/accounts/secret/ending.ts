// How a secret chat ends here, and what was missed of all of them.
import { forgetSecretChat, loadSecretChats } from './list'
import { rejectForBoth, sendRejections } from './rejected'
import { app } from '../../core/app'
import { S } from '../../core/state'
import { toast } from '../../core/ui/toast'

/** Refuses an invitation, takes one's own back, or deletes the chat; always for both sides. */
export async function rejectSecretChat(chatId: number): Promise<void> {
  // A silent server holds up nothing here: whoever deletes such a chat may be in a hurry.
  const told = rejectForBoth(chatId)
  await forgetSecretChat(chatId)
  toast('چتِ مخفی حذف شد')
  if (S.activeChat?.id === chatId) app.closeChat()
  await told
  void app.refreshChats()
}

/** The link is back: what it would have told of secret chats was missed. */
export async function catchUpSecretChats(): Promise<void> {
  await sendRejections()
  const open = S.activeChat?.id ?? 0
  const before = S.secret!.get(open)?.state
  await loadSecretChats(2)
  if (before && S.activeChat?.id === open && S.secret!.has(open) && S.secret!.get(open)!.state !== before)
    await app.openChat(open)
}
