/** A failure that can be expected, explained in words for people. */
export class Explained extends Error {
  /** The person has already been told: nothing more is said about this failure. */
  declare handled?: boolean
}
