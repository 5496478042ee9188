import { S } from '../core/state'

/** Remembers where the user is: what opens late mustn't take them away from something newer. */
export function stillHere(): () => boolean {
  const { tab, activeChat } = S, chatId = activeChat?.id
  return () => S.tab === tab && S.activeChat?.id === chatId
}
