import type { Destination } from '../core/pure/destinations'

export default [
  { message: 'openPro', address: 'go=pro', of: ({ go }) => (go === 'pro' ? 1 : undefined) },
] satisfies Destination[]
