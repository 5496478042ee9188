/** Bytes that a thin line carries in a millisecond: what is large gets so much more time to leave. */
export const THIN_LINE = 5
