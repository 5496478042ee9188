// How a secret chat begins and ends.
import { invitationTo, publicHalfAt, SECRET } from './keys'
import { forgetSecretChat, keepSecretChat, loadSecretChats } from './list'
import { rejectForBoth, sendRejections } from './rejected'
import { app } from '../../core/app'
import { api } from '../../core/net/api'
import { S } from '../../core/state'
import { guard } from '../../core/ui/guard'
import { toast } from '../../core/ui/toast'
import type { SecretChat } from '../types'

const FAILED = 'خطا'

export async function startSecretChat(peerId: number): Promise<void> {
  if (!SECRET.supported) return toast('این دستگاه از چتِ مخفی پشتیبانی نمی‌کند')
  await guard(async () => {
    const place = invitationTo(peerId), pub = await SECRET.makeKeys(place)
    const { chat, existed } = await api<{ chat: SecretChat; existed?: boolean }>('/secret/create', { method: 'POST', body: { peer_id: peerId, pub } })
    // An earlier try may have got through without its answer: then the open invitation has this very key.
    const another = !!chat.my_pub && chat.my_pub !== pub
    if (existed && (another || await publicHalfAt(chat.id))) await SECRET.burnKeys(place)
    else await SECRET.renameKeys(place, chat.id)
    await keepSecretChat(chat)
    toast(existed && chat.my_pub !== pub ? 'چتِ مخفی با این مخاطب از قبل باز است' : 'دعوت به چتِ مخفی فرستاده شد 🔒')
    await app.openChat(chat.id)
  }, FAILED)
}

export async function acceptSecretChat(chatId: number): Promise<void> {
  const accepted = await guard(async () => {
    const pub = await SECRET.makeKeys(chatId)
    const { chat } = await api<{ chat: SecretChat }>(`/secret/${chatId}/accept`, { method: 'POST', body: { pub } })
    await keepSecretChat(chat)
    toast('چتِ مخفی برقرار شد 🔒')
  }, FAILED)
  if (accepted) return app.openChat(chatId)

  // Answered on another device, taken back, or accepted here without the answer getting through.
  if (await loadSecretChats(2)) {
    const chat = S.secret!.get(chatId)
    if (!chat || chat.elsewhere) await SECRET.burnKeys(chatId)
  }
  if (S.activeChat?.id === chatId) await app.openChat(chatId)
}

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
  const open = S.activeChat?.id ?? 0, before = S.secret!.get(open)?.state
  await loadSecretChats(2)
  if (before && S.activeChat?.id === open && S.secret!.has(open) && S.secret!.get(open)!.state !== before) await app.openChat(open)
}
