import type { Chat } from '../../chats/types'
import { app } from '../../core/app'
import { $ } from '../../core/dom'

/** The chat's page, if it is still on screen, reads what has changed. */
export function readPageAgain({ id }: Pick<Chat, 'id'>): void {
  if ($(`.profile-screen[data-about="chat:${id}"]`)) void app.openChatProfile(id)
}
