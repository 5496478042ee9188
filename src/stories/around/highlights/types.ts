export interface Highlight {
  id: number
  title: string
  /** A picture's path, or empty. */
  cover: string
  /** Stands in for a cover. */
  bg?: string
  /** How many stories; in the owner's own list. */
  count?: number
}
