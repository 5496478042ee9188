// How a secret chat ends here, and what was missed of all of them.
import { forgetSecretChat, loadSecretChats, secretChatsFromDevice } from './list'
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
  await secretChatsFromDevice()
  const before = new Map([...S.secret!].map(([id, { state }]) => [id, state]))
  await loadSecretChats(2)
  // It may have been opened while the list was on its way.
  const open = S.activeChat?.id ?? 0
  const state = S.secret!.get(open)?.state
  if (state && before.has(open) && state !== before.get(open)) await app.openChat(open)
}
