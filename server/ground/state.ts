// Everything the server remembers: plain records in memory, saved as one file a moment after a change.
import { mkdir, open, readFile, rename } from 'node:fs/promises'
import { join } from 'node:path'
import { here } from './here'

const tables = new Map<string, { records: object; fresh: () => object }>()
/** What the file held, the tables of subsystems that aren't loaded included: they must survive a save. */
let saved: Record<string, object> = {}

/** Declares a subsystem's records. Change them in place: they are saved by themselves after each request and event. */
export function table<T extends object & { length?: never }>(name: string, fresh: () => T): T {
  if (tables.has(name)) throw new Error(`There is a table "${name}" already`)
  const records = fresh()
  tables.set(name, { records, fresh })
  return records
}

/** Records too many for the one file, with a file of their own. */
export interface Keeper {
  name: string
  load: () => Promise<void>
  save: () => Promise<void>
  all: () => object
}
const keepers: Keeper[] = []
export function keptApart(keeper: Keeper): void { keepers.push(keeper) }

/** Called once everything is loaded, before anybody can ask: for what is derived from the records, and for timers. */
export const onLoad: (() => void)[] = []

const file = (): string => join(here.data, 'state.json')

export async function loadState(): Promise<void> {
  await mkdir(here.data, { recursive: true, mode: 0o700 })
  saved = await readFile(file(), 'utf8').then(words => JSON.parse(words) as Record<string, object>, (error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return {}
    throw error
  })
  for (const [name, { records, fresh }] of tables) {
    for (const key of Object.keys(records)) delete (records as Record<string, unknown>)[key]
    // Fields that came with a newer server start with their default.
    Object.assign(records, fresh(), saved[name])
  }
  for (const keeper of keepers) await keeper.load()
  for (const told of onLoad) told()
}

let timer: NodeJS.Timeout | undefined
let writing = Promise.resolve()

/** Saves a moment from now. Only what changes outside a request or an event has to ask for it. */
export function saveSoon(): void {
  timer ??= setTimeout(() => { saveState().catch((error: unknown) => console.error('[state] not saved:', error)) }, 200)
}

/** Done once the file is safely on the disk. */
export function saveState(): Promise<void> {
  clearTimeout(timer)
  timer = undefined
  writing = writing.catch(() => { /* told to whoever asked for that save */ }).then(write)
  return writing
}

async function write(): Promise<void> {
  const everything = { ...saved, ...Object.fromEntries([...tables].map(([name, { records }]) => [name, records])) }
  const fresh = await open(`${file()}.new`, 'w', 0o600)
  try {
    await fresh.writeFile(JSON.stringify(everything))
    await fresh.sync()
  } finally { await fresh.close() }
  await rename(`${file()}.new`, file())
  for (const keeper of keepers) await keeper.save()
}

/** All records, for tests that look for what must not be there. */
export function allRecords(): Record<string, object> {
  return Object.fromEntries([
    ...[...tables].map(([name, { records }]) => [name, records] as const), ...keepers.map(keeper => [keeper.name, keeper.all()] as const),
  ])
}
