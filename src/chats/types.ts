/** A row of the chat list. */
export interface Chat {
  id: number
  type: 'private' | 'group' | 'channel' | 'saved'
  title: string
  avatar?: string
  username?: string
  secret?: boolean
  peer_id?: number
  unread?: number
  archived?: boolean
  muted?: boolean
  my_role?: string
  members_can_post?: number
  members_can_media?: number
  member_count?: number
  description?: string
  joined?: boolean
  join_mode?: string
}

/** The realtime link as every subsystem uses it; a stand-by link takes its place while there is none. */
export interface RealtimeLink {
  connected: boolean
  id?: string
  _stub?: boolean
  emit(event: string, ...values: unknown[]): unknown
  on(event: string, listener: (...values: never[]) => void): unknown
  once(event: string, listener: (...values: never[]) => void): unknown
  off(event: string, listener?: (...values: never[]) => void): unknown
  disconnect(): unknown
}
