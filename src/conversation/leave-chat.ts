import { closeChat } from './open-chat'
import { app } from '../core/app'
import { $ } from '../core/dom'
import { S } from '../core/state'

/** One step back in an open chat: first what stands around its field, then the chat itself. */
export function leaveChat(): boolean {
  if (!S.activeChat) return false
  const field = $('#msgInput')
  if (app._composer?.pickerOpen()) app._composer.closePicker()
  else if (S.editMsg && field) app.clearEdit()
  else if (S.replyTo && field) app.clearReply()
  else closeChat()
  return true
}
