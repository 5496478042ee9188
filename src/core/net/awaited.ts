export const awaited = {
  /** How many answers of the server somebody waits for. */
  answers: 0,
  /** Leaves an address that hasn't answered yet, for each read. */
  reads: new Set<() => void>(),
  /** The same for what changes something. It may have been done there, so nobody does it again by itself. */
  writes: new Set<() => void>(),
}
