// How a chat ends, as far as this device knows.
import { heldOf, storedThread } from './device'
import { rangeAt } from './known'
import { unreadIn } from './shown'
import type { Message } from '../types'
import { S } from '../../core/state'

/** A chat's newest message, and how many after `read` wait for their reader; nothing where some may be missing here. */
export async function endOf(chatId: number, read: number): Promise<{ last?: Message; unread?: number }> {
  const {
    live = -1,
    thread: { list, whole },
  } = await heldOf(chatId)
  const [begins = Infinity] = rangeAt(whole, live) ?? []
  const last = list[list.length - 1]
  return {
    last: last && last.id >= begins ? last : undefined,
    unread: begins > read + 1 ? undefined : unreadIn(list, read),
  }
}

/** The user has written there, or called, as far as this device knows. */
export async function hasWrittenIn(chatId: number): Promise<boolean> {
  return (await storedThread(chatId)).list.some(({ sender_id, type }) => sender_id === S.me?.id && type !== 'service')
}
