// A picked sticker or animated picture leaves like typed words. It isn't sealed: everybody has the file.
import type { Chat } from '../../chats/types'
import { app } from '../../core/app'
import { Sound } from '../../core/sound/sound'
import { S } from '../../core/state'
import { isHasty } from '../../core/ui/double-taps'
import { clearReply } from '../bars'
import { bubbleOf } from '../send'
import { GIF_RECENT_KEY, recentPush, ST_RECENT_KEY } from './catalogue'

let last = { path: '', at: -Infinity }

/** A tap in the panel; a double one is one. */
export function pick(chat: Chat, type: 'sticker' | 'image', path: string, at: number): void {
  // An edit changes words only.
  if (S.editMsg || (last.path === path && isHasty(last.at, at))) return
  last = { path, at }
  void sendPicked(chat, type, path)
}

export async function sendPicked(chat: Chat, type: 'sticker' | 'image', path: string): Promise<void> {
  recentPush(type === 'sticker' ? ST_RECENT_KEY : GIF_RECENT_KEY, path)
  const bubble = { ...bubbleOf(chat, '', S.replyTo), type, file_path: path }
  const { id, reply_to } = bubble
  app.appendMsg(bubble)
  app.clearUnreadSep()
  app.scrollToBottom(true)
  clearReply()
  if (
    !(await app.outboxAdd(
      { chat_id: chat.id, type, file_path: path, cid: bubble.cid!, ...(reply_to && { reply_to }) },
      '',
      type,
    ))
  )
    return app.removeMsgNode(id)
  Sound.play('sent')
  void app.outboxFlush()
}
