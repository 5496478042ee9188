import { $ } from '../core/dom'
import { S } from '../core/state'

/** Remembers which screen the user is on. What opens late asks whether they are still there, so as not to pull them away. */
export function stillHere(): () => boolean {
  const { tab, activeChat } = S
  const chatId = activeChat?.id
  const page = $('.profile-screen')
  return () => S.tab === tab && S.activeChat?.id === chatId && $('.profile-screen') === page
}
