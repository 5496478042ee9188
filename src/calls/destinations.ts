import type { Destination } from '../core/pure/destinations'

export default [
  { message: 'openCall', of: ({ call, from_id }) => (call ? Number(from_id) || undefined : undefined) },
] satisfies Destination[]
