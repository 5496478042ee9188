import type { Notice } from './destinations'
import type { SealedBody, WrappedContentKey } from './open-sealed'

/** What a push says. Pages have the background worker show theirs in the same words. */
export interface PushPayload {
  title?: string
  body?: string
  chat_id?: number
  message_id?: number
  /** The message was read or deleted: its notice goes. */
  over?: 'read' | 'deleted'
  /** Whose device this is for. */
  to?: number
  /** Sender's name, sealed body and the reader's key: the device opens the preview itself. */
  sn?: string
  e?: boolean | number
  eb?: string | SealedBody
  ek?: string | WrappedContentKey
  call?: boolean | number
  call_end?: string
  tag?: string
  from_id?: number
  svc_order?: number
  go?: string
  /** The chat and the message in which the reader is named; only pages know. */
  mention?: string
}

/** A caller has one notice: the ring, and that it was missed. */
export const ringTag = (caller: number): string => `call-${caller}`
export const callerIn = (tag: string): number | undefined => Number(tag.replace('call-', '')) || undefined

/** Whether a notice tells of what has since been read up to a message, or deleted. */
export function isOutdated(notice: Notice | null, { chat_id, message_id = Infinity, over }: PushPayload): boolean {
  if (!notice || Number(notice.chat_id) !== chat_id) return false
  const about = Number(notice.message_id ?? 0)
  return over === 'deleted' ? about === message_id : about <= message_id
}
