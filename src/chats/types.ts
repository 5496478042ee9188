import type { Flag, Message } from '../conversation/types'

/** One chat as the server sends it. The detail answer carries more fields than a row of the list. */
export interface Chat {
  id: number
  type: 'private' | 'group' | 'channel' | 'saved'
  title: string
  avatar?: string
  description?: string
  peer_id?: number
  peer_username?: string
  peer_last_seen?: number
  peer_last_seen_hidden?: Flag
  unread?: number
  marked_unread?: Flag
  last_read_message_id?: number
  muted?: Flag
  chat_pinned?: Flag
  archived?: Flag
  secret?: Flag
  my_role?: 'owner' | 'admin' | 'member' | string
  member_count?: number
  members_can_post?: Flag
  members_can_media?: Flag
  username?: string
  is_public?: Flag
  invite_code?: string
  join_mode?: 'open' | 'request' | string
  slowmode?: number
  discussion_chat_id?: number
  last_message?: Message | null
  /** Search results and invites only. */
  joined?: Flag
  banned?: Flag
  /** Local: a group's members, filled when it is opened. */
  _memberIds?: Set<number>
}

/** The realtime link as every subsystem uses it; a stand-by link takes its place while there is none. */
export interface RealtimeLink {
  connected: boolean
  id?: string
  /** Set on the stand-by link, which answers everything with "offline". */
  _stub?: boolean
  emit(event: string, ...values: unknown[]): unknown
  on(event: string, listener: (...values: never[]) => void): unknown
  once(event: string, listener: (...values: never[]) => void): unknown
  off(event: string, listener?: (...values: never[]) => void): unknown
  disconnect(): unknown
}
