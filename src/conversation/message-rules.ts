// What holds for messages and their chat, as far as this device can tell; the server has the last word.
import type { Message } from './types'
import type { Chat } from '../chats/types'
import { $ } from '../core/dom'
import { S } from '../core/state'

export function isChatAdmin({ my_role }: Chat): boolean {
  return my_role === 'owner' || my_role === 'admin'
}

/** Staff count as administrators of every chat. */
export function managesChat(chat: Chat): boolean {
  return isChatAdmin(chat) || S.me?.role === 'admin'
}

export const isMine = ({ sender_id }: Message): boolean => sender_id === S.me?.id

/** Not sealed, or opened on this device. */
export function isReadable({ _enc, _dec, _secretOk }: Message): boolean {
  return !_enc || !!_dec || !!_secretOk
}

/** There is a field to write in; none for a channel's readers, nor while the other side is blocked. */
export function canWrite(): boolean {
  return !!$('#composer:not([hidden]) #msgInput')
}
