import type { Destination } from '../core/pure/destinations'

export default [
  { message: 'openSvcOrder', address: 'svc_order', of: ({ svc_order }) => Number(svc_order) || undefined },
] satisfies Destination[]
