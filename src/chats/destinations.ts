import type { Destination } from '../core/pure/destinations'

export default [
  // One about an order or the paid tier leads there, whatever chat it names.
  {
    message: 'openChat',
    address: 'chat',
    of: ({ chat_id, svc_order, go }) => (Number(svc_order) || go === 'pro' ? undefined : Number(chat_id) || undefined),
  },
] satisfies Destination[]
