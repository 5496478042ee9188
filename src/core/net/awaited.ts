export const awaited = {
  /** How many answers of the server somebody waits for. */
  answers: 0,
  /** Leaves an address that hasn't answered yet, for each read. */
  reads: new Set<() => void>(),
}
