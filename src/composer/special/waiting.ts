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
        // Loading the bar for a chat that was left meanwhile would cancel the loading for the open one.
        if (S.activeChat?.id === chat.id) await room.loadScheduledBar(chat)
      },
    ])
}

/** The server has sent one of the scheduled messages, or couldn't. */
export function scheduledWent({ chat_id }: Pick<Message, 'chat_id'>): void {
  if (S.activeChat?.id === chat_id && $('#schedBar')) showScheduled(S.activeChat)
}
