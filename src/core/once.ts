const done = new Set<string>()

/** Wires what must be wired once in a page's life, however often the app starts on it. */
export function once(key: string, wire: () => void): void {
  if (done.has(key)) return
  done.add(key)
  wire()
}
