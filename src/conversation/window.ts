// The window: the stretch of the open chat's messages that is loaded. Only its newest loading may set it.
import type { Message } from './types'
import { S } from '../core/state'

let current = 0

/** Begins another window: whatever was asked for the one before comes too late. The answer tells whether this one still stands. */
export function newWindow(): () => boolean {
  current++
  return sameWindow()
}

/** Tells whether the window is still the one that stands now. */
export function sameWindow(): () => boolean {
  const mine = current
  return () => mine === current
}

/** 0 when the server has none of them yet. */
export function newestStoredId(messages: readonly Message[] = S.messages): number {
  return messages.findLast(({ id }) => id > 0)?.id ?? 0
}

export const isUnsent = ({ id }: Message): boolean => id <= 0

/** Messages that may not be there yet, each once, in the order of their ids. */
export function inOrder(messages: readonly Message[]): Message[] {
  return [...new Map(messages.map(message => [message.id, message])).values()].sort((a, b) => a.id - b.id)
}
