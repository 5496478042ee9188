/** Small values kept on this device. One that is full or forbidden reads as empty and never throws. */
export interface Memory {
  get(key: string): string | null
  /** False when it could not be kept. */
  set(key: string, value: string): boolean
  del(key: string): void
  keys(): string[]
  json<T>(key: string): T | null
  setJson(key: string, value: unknown): boolean
}

function guarded(open: () => Storage): Memory {
  const quietly = <T>(work: () => T, otherwise: T): T => {
    try { return work() } catch { return otherwise /* storage forbidden, full or unreadable */ }
  }
  const self: Memory = {
    get: key => quietly(() => open().getItem(key), null),
    set: (key, value) => quietly(() => { open().setItem(key, value); return true }, false),
    del: key => quietly(() => open().removeItem(key), undefined),
    keys: () => quietly(() => Object.keys(open()), []),
    json: <T>(key: string) => quietly(() => JSON.parse(open().getItem(key) ?? 'null') as T | null, null),
    setJson: (key, value) => self.set(key, JSON.stringify(value)),
  }
  return self
}

/** Survives restarts. */
export const deviceMemory: Memory = guarded(() => localStorage)
/** Lives as long as this tab. */
export const tabMemory: Memory = guarded(() => sessionStorage)
