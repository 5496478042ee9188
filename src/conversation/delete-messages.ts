// The one question before messages are deleted.
import type { Message } from './types'
import type { Chat } from '../chats/types'
import { deleteMessages } from './deletions'
import { isMine, managesChat } from './message-rules'
import { forgetPins } from './pins'
import { faNum } from '../core/format'
import { S } from '../core/state'
import { askConfirm, type Question } from '../core/ui/questions'
import { toast } from '../core/ui/toast'

/** True once the messages are gone from the screen and the deletions on their way. */
export async function confirmDeleteMsgs(list: readonly Message[]): Promise<boolean> {
  const chat = S.activeChat
  const messages = list.filter(message => message.id > 0 && S.messages.some(({ id }) => id === message.id))
  if (!chat || !messages.length) return false
  // A post leaves a channel for everybody or for nobody.
  const forced = chat.type === 'channel'
  const mayForAll = chat.type !== 'saved' && (messages.every(isMine) || managesChat(chat))
  if (forced && !mayForAll) return false

  const answer = await askConfirm(question(chat, messages.length, mayForAll && !forced))
  if (!answer || S.activeChat?.id !== chat.id) return false
  forgetPins(messages.map(({ id }) => id))
  const for_everyone = forced || (mayForAll && answer.check)
  await deleteMessages(
    chat.id,
    messages.map(({ id }) => id),
    for_everyone,
  )
  if (!S.socket?.connected) toast('با وصل شدن اینترنت حذف می‌شود')
  return true
}

function question({ type, title }: Chat, count: number, asksForAll: boolean): Question {
  const one = count === 1
  return {
    title: one ? 'حذف پیام' : `حذف ${faNum(count)} پیام`,
    body:
      type !== 'channel'
        ? 'این کار برگشت‌پذیر نیست.'
        : one
          ? 'این پست برای همهٔ دنبال‌کنندگان حذف می‌شود.'
          : 'این پست‌ها برای همهٔ دنبال‌کنندگان حذف می‌شوند.',
    ...(asksForAll && {
      check: type === 'private' ? `برای ${title || 'مخاطب'} هم حذف شود` : 'برای همهٔ اعضا هم حذف شود',
    }),
    ok: 'حذف',
    danger: true,
  }
}
