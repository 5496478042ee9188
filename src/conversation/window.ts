// Stored messages and unsent ones in the open thread.
import type { Message } from './types'
import { S } from '../core/state'

export const isUnsent = ({ id }: Message): boolean => id <= 0

/** 0 when the server has none of them yet. */
export function newestStoredId(messages: readonly Message[] = S.messages): number {
  return messages.reduce((newest, { id }) => Math.max(newest, id), 0)
}
