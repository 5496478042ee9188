/** A failure that can be expected, explained in words for people. */
export class Explained extends Error {
  /** They have seen already what to do: the screen only returns to rest. */
  declare handled?: boolean
}
