/** One person's reaction to a message. */
export interface Reaction {
  emoji: string
  user_id: number
  display_name?: string
}

/** A message of a thread, from the REST API and the realtime link. */
export interface Message {
  id: number
  chat_id: number
  sender_id: number
  sender_name?: string
  created_at: number
  type: string
  text?: string
  client_id?: string
  reactions?: Reaction[]
}
