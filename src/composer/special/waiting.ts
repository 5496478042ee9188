// When the bar of scheduled messages is drawn. What draws it comes after the first screen.
import type { Chat } from '../../chats/types'
import type { Message } from '../../conversation/types'
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { loadInTurn } from '../../core/late'
import { S } from '../../core/state'
import { sheets } from '../attach/late-sheets'

export function showScheduled(chat: Chat): void {
  // A secret chat has none.
  if (!app.isSecretChat(chat))
    void loadInTurn([
      async () => {
        const room = await sheets.load()
        // A chat that was left meanwhile would end the reading of the open one.
        if (S.activeChat?.id === chat.id) await room.loadScheduledBar(chat)
      },
    ])
}

/** One of them has gone, or couldn't go. */
export function scheduledWent({ chat_id }: Pick<Message, 'chat_id'>): void {
  if (S.activeChat?.id === chat_id && $('#schedBar')) showScheduled(S.activeChat)
}
