// Everything the server remembers: plain records in memory. What has changed in them is saved before anybody hears of it.
import { mkdir } from 'node:fs/promises'
import { setImmediate as turn } from 'node:timers/promises'
import { here } from './here'
import { read, write, type Change } from './journal'

const tables = new Map<string, { records: object; fresh: () => object }>()

/** Declares a subsystem's records. Change them in place: they are saved by themselves after each request and event. */
export function table<T extends object & { length?: never }>(name: string, fresh: () => T): T {
  if (tables.has(name)) throw new Error(`There is a table "${name}" already`)
  const records = fresh()
  tables.set(name, { records, fresh })
  return records
}

interface LongList<T> {
  list: Map<number, T>
  /** Tells that a record is new or has changed: only then is it saved. */
  changed: (record: T) => void
  forget: (record: T) => void
}
const longLists = new Map<string, { list: Map<number, { id: number }>; unsaved: Set<{ id: number }> }>()

/** Records that are too many to be looked through after each change. */
export function longList<T extends { id: number }>(name: string): LongList<T> {
  const list = new Map<number, T>()
  const unsaved = new Set<T>()
  longLists.set(name, { list, unsaved })
  const changed = (record: T): void => {
    unsaved.add(record)
  }
  return {
    list,
    changed,
    forget: record => {
      list.delete(record.id)
      changed(record)
    },
  }
}

/** Called once everything is loaded, before anybody can ask: for what is derived from the records, and for timers. */
export const onLoad: (() => void)[] = []

/** What the file holds of the tables, part by part. */
type Known = Map<string, { json: string; parts: Known }>
let known: Known = new Map()

/** Finds what has changed since the last time, down to the single record in a table's list. */
function compare(records: object, known: Known, way: string[], changes: Change[]): void {
  let there = 0
  for (const [name, value] of Object.entries(records) as [string, unknown][]) {
    if (value === undefined) continue
    there++
    const opened = way.length < 2 && typeof value === 'object' && value !== null
    const json = !opened ? JSON.stringify(value) : Array.isArray(value) ? '[]' : '{}'
    let part = known.get(name)
    if (part?.json !== json) {
      known.set(name, (part = { json, parts: new Map() }))
      changes.push([[...way, name], json])
    }
    if (opened) compare(value, part.parts, [...way, name], changes)
  }
  if (known.size === there) return
  for (const name of known.keys()) {
    if (Object.hasOwn(records, name) && (records as Record<string, unknown>)[name] !== undefined) continue
    known.delete(name)
    changes.push([[...way, name]])
  }
}

export const tableRecords = (): Record<string, object> =>
  Object.fromEntries([...tables].map(([name, { records }]) => [name, records]))

export async function loadState(): Promise<void> {
  await mkdir(here.data, { recursive: true, mode: 0o700 })
  const saved = await read()
  for (const [name, { records }] of tables) {
    for (const key of Object.keys(records)) delete (records as Record<string, unknown>)[key]
    Object.assign(records, saved[name])
  }
  known = new Map()
  compare(tableRecords(), known, [], [])
  // Fields that came with a newer server start with their default.
  for (const { records, fresh } of tables.values()) Object.assign(records, { ...fresh(), ...records })
  for (const [name, { list, unsaved }] of longLists) {
    list.clear()
    unsaved.clear()
    for (const record of Object.values(saved[name] ?? {}) as { id: number }[]) list.set(record.id, record)
  }
  for (const told of onLoad) told()
}

let waiting: (() => void)[] = []
let last = Promise.resolve()
/** The save that hasn't looked at the records yet. */
let next: Promise<void> | undefined

/** Done once everything that has changed until now is safely on the disk. What came in together is saved together. */
export function saveState(): Promise<void> {
  return (next ??= last = saveAfter(last))
}

async function saveAfter(before: Promise<void>): Promise<void> {
  await before.catch(() => {
    /* told to whoever waited for that save */
  })
  await turn()
  next = undefined
  const told = waiting
  waiting = []
  const changes: Change[] = []
  compare(tableRecords(), known, [], changes)
  for (const [name, { list, unsaved }] of longLists) {
    for (const record of unsaved)
      changes.push([[name, String(record.id)], list.has(record.id) ? JSON.stringify(record) : undefined])
    unsaved.clear()
  }
  try {
    await write(changes)
  } catch (error) {
    waiting = [...told, ...waiting]
    throw error
  }
  for (const work of told) {
    // One that fails takes nobody else's news along.
    try {
      work()
    } catch (error) {
      console.error('[state] after a save:', error)
    }
  }
}

/** Saves what changes outside a request or an event. */
export function saveSoon(): void {
  saveState().catch((error: unknown) => console.error('[state] not saved:', error))
}

/** For what tells others of a change: it must not go out while the change could still be lost. */
export function whenSaved(work: () => void): void {
  waiting.push(work)
  saveSoon()
}

/** All records, for tests that look for what must not be there. */
export function allRecords(): Record<string, object> {
  return {
    ...tableRecords(),
    ...Object.fromEntries([...longLists].map(([name, { list }]) => [name, Object.fromEntries(list)])),
  }
}
