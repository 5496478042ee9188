// Where a tapped notice leads: into its chat.
import { app } from '../core/app'
import { uncover } from '../core/frame/uncover'

export function openNoticed(...place: [chatId: number, messageId?: number]): Promise<void> {
  return uncover(() => app.openChat(...place))
}
