import type { Destination } from '../core/pure/destinations'

export default [
  { message: 'openPro', address: 'pro', of: ({ go, pro }) => go === 'pro' || pro ? 1 : undefined },
] satisfies Destination[]
