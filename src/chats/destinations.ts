import type { Destination } from '../core/pure/destinations'

export default [
  { message: 'openChat', address: 'chat', of: ({ chat_id }) => Number(chat_id) || undefined },
] satisfies Destination[]
