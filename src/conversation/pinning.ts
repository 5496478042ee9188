// Pinning a message, for everybody or for oneself. The server's event brings the pins to the screen.
import type { Message } from './types'
import type { Chat } from '../chats/types'
import { managesChat } from './message-rules'
import { app } from '../core/app'
import { S } from '../core/state'
import { MI } from '../core/ui/icons'
import { showCtx } from '../core/ui/menu'
import { toast } from '../core/ui/toast'

type Scope = 'me' | 'both' | 'all'

export function pinMessage({ id }: Message, chat: Chat): void {
  const pin = (scope: Scope) => async (): Promise<void> => {
    if (await emitPin(id, true, scope)) toast('سنجاق شد 📌')
  }
  const shared = scopeForAll(chat)
  if (!shared) return void pin('me')()
  showCtx([
    [shared === 'both' ? 'سنجاق برای هر دو' : 'سنجاق برای همه', () => void pin(shared)(), '', MI.pin],
    ['سنجاق فقط برای من', () => void pin('me')(), '', MI.pin],
  ])
}

/** Nothing where the user can pin for nobody else. */
function scopeForAll(chat: Chat): Scope | undefined {
  if (chat.type === 'private') return 'both'
  return chat.type !== 'saved' && managesChat(chat) ? 'all' : undefined
}

export async function unpinMessage({ id }: Pick<Message, 'id'>, { type }: Chat): Promise<void> {
  const shared = S.pins?.find(pin => pin.id === id)?.is_global
  await emitPin(id, false, !shared ? 'me' : type === 'private' ? 'both' : 'all')
}

/** False when the server refused or can't be reached, and the user knows why. */
async function emitPin(id: number, pinned: boolean, scope: Scope): Promise<boolean> {
  const ask = (): Promise<{ error?: string }> => app.emitAck('message:pin', { id, pinned, scope })
  const linked = S.socket?.connected
  let { error } = linked ? await ask() : { error: 'offline' }
  // Only the answer may have got lost, and told twice a pin is still one.
  if (linked && error === 'offline') ({ error } = await ask())
  if (error)
    toast(
      error === 'offline' ? 'اتصال برقرار نیست — دوباره تلاش کن' : /[\u0600-\u06FF]/.test(error) ? error : 'انجام نشد',
    )
  return !error
}
