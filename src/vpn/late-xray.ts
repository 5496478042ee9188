import { late } from '../core/late'

/** The link reader and configuration builder, as soon as they are here. */
export const xray = late(async () => (await import('./xray')).XRAY)
