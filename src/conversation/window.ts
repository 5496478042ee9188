// Stored messages and unsent ones in the open thread.
import type { Message } from './types'
import { S } from '../core/state'

export const isUnsent = ({ id }: Message): boolean => id <= 0

/** How many of them the server has; the unsent ones come after those. Looked for from the end, for a thread can be long. */
export function storedCount(messages: readonly Message[] = S.messages): number {
  let count = messages.length
  while (count && isUnsent(messages[count - 1]!)) count--
  return count
}

/** 0 when the server has none of them yet. */
export function newestStoredId(messages: readonly Message[] = S.messages): number {
  return messages[storedCount(messages) - 1]?.id ?? 0
}
