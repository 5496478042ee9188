// Lines in a chat that nobody wrote: they tell what happened to the chat itself.
import { accountOf, type Account } from '../accounts/accounts'
import { chatsOf, type Chat } from './chats'
import { onNewKey } from '../accounts/keys'
import { post } from './message-send'
import { newestId } from './message-records'

interface Happening {
  k: 'create' | 'join' | 'add' | 'leave' | 'remove' | 'title' | 'photo' | 'photo_rm' | 'keychange'
  whom?: Account
  title?: string
}

export function serviceLine(chat: Chat, who: Account, { k, whom, title }: Happening): void {
  post({
    chat_id: chat.id,
    sender_id: who.id,
    type: 'service',
    text: JSON.stringify({ k, an: who.display_name, t: whom?.id, tn: whom?.display_name, title }),
  })
}

// Whoever compares keys wants to see that one has changed.
onNewKey.push((userId, first) => {
  if (first) return
  for (const chat of chatsOf(userId)) {
    if ((chat.type === 'private' || chat.type === 'group') && !chat.secret && newestId(chat.id))
      serviceLine(chat, accountOf(userId)!, { k: 'keychange' })
  }
})
