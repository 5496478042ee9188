/** Tells a late answer that its screen, chat or search is gone. */
export interface Opening {
  readonly over: boolean
}

const newest = new Map<string, object>()

/** A newer opening with the same key, or `endOpening`, ends this one. */
export function beginOpening(key: string): Opening {
  const opening = {
    get over() {
      return newest.get(key) !== opening
    },
  }
  newest.set(key, opening)
  return opening
}

export function endOpening(key: string): void {
  newest.delete(key)
}
