import { nameRecord, readNamed } from './net/named-record'
import { briefly, offChange, offGet } from './net/offline'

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

function guarded(open: () => Storage, changed?: (key: string, value: string | null) => void): Memory {
  const quietly = <T>(work: () => T, otherwise: T): T => {
    try {
      return work()
    } catch {
      return otherwise /* storage forbidden, full or unreadable */
    }
  }
  const write = (key: string, value: string | null): boolean =>
    quietly(() => {
      if (open().getItem(key) === value) return true
      if (value === null) open().removeItem(key)
      else open().setItem(key, value)
      changed?.(key, value)
      return true
    }, false)
  const self: Memory = {
    get: key => quietly(() => open().getItem(key), null),
    set: write,
    del: key => void write(key, null),
    keys: () => quietly(() => Object.keys(open()), []),
    json: <T>(key: string) => quietly(() => JSON.parse(open().getItem(key) ?? 'null') as T | null, null),
    setJson: (key, value) => self.set(key, JSON.stringify(value)),
  }
  return self
}

/** Survives restarts. */
export const deviceMemory: Memory = guarded(() => localStorage, keepLatest)

/**
 * Browsers write these values down only seconds or minutes later, and a killed app loses what wasn't. So the latest changes lie in the
 * database too. A removed value leaves null there.
 */
type Latest = Record<string, { value: string | null; at: number }>
const WRITTEN_MS = 600_000
/** The time of the latest change, among the small values themselves: it tells whether they lag behind the database. */
const LATEST = 'latest'

const latestAt = (): number => Number(deviceMemory.get(LATEST))

/** Changed while the database was still being asked: a slow one answers after the app has opened. */
const changedMeanwhile = new Set<string>()

let kept: Promise<void> = Promise.resolve()

function keepLatest(key: string, value: string | null): void {
  if (key === LATEST) return
  changedMeanwhile.add(key)
  const at = Math.max(Date.now(), latestAt() + 1)
  deviceMemory.set(LATEST, String(at))
  kept = keep({ [key]: { value, at } })
}

/** Of each key the newest. */
const newest = (...all: Latest[]): Latest =>
  Object.fromEntries(all.flatMap(Object.entries<Latest[string]>).sort(([, one], [, other]) => one.at - other.at))

/** What the database hasn't taken yet. */
let untaken: Latest = {}

async function keep(news: Latest): Promise<void> {
  const changes = (untaken = { ...untaken, ...news })
  const isYoung = ([, { at }]: [string, Latest[string]]): boolean => Date.now() - at < WRITTEN_MS
  const taken = await offChange<Latest>('kv', LATEST, all =>
    newest(Object.fromEntries(Object.entries(all ?? {}).filter(isYoung)), changes),
  )
  // A later change says all of this too.
  if (untaken !== changes) return
  if (taken) untaken = {}
  await nameRecord(taken ? undefined : changes)
}

/** Waits until the latest changes lie there: whoever reads that something is on or off finds it so after a restart. */
export const latestKept = (): Promise<void> => briefly(kept)

/** At the start, before anything is read. */
export async function restoreLatest(): Promise<void> {
  const written = latestAt()
  changedMeanwhile.clear()
  const [stored, named] = await Promise.all([offGet<Latest>('kv', LATEST), readNamed<Latest>()])
  for (const [key, { value, at }] of Object.entries(newest(stored ?? {}, ...named))) {
    if (at <= written || changedMeanwhile.has(key)) continue
    if (value === null) deviceMemory.del(key)
    else deviceMemory.set(key, value)
  }
}

/**
 * Small values that belong to an account have its number behind their kind, like "draft:5:…", and go with it. Whoever signs in again
 * needs only these: what may have cost money, the app lock, and which words of a secret chat are one's own.
 */
const OUTLAST = /^(asked|buys|lock|sealed):/
export function valuesOf(uid: number): string[] {
  const own = new RegExp(`^(chosen:)?[^:]+:${uid}(:|$)`)
  return deviceMemory.keys().filter(key => own.test(key) && !OUTLAST.test(key))
}

/** Lives as long as this tab. */
export const tabMemory: Memory = guarded(() => sessionStorage)
