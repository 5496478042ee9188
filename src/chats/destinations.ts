import type { Destination } from '../core/pure/destinations'

export default [
  { message: 'openMention', address: 'mention', of: ({ mention }) => mention?.toString() },
  // A notice about an order or the paid tier leads there, even if it names a chat.
  {
    message: 'openChat',
    address: 'chat',
    of: ({ chat_id, svc_order, go }) => (Number(svc_order) || go === 'pro' ? undefined : Number(chat_id) || undefined),
  },
] satisfies Destination[]
