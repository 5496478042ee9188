// The one file that holds all records. What is saved together is one line of it: after a crash all of it is there or nothing.
import { open, readFile, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { here } from './here'

/** What has become of a part of the records: the way to it and its JSON, or none because it is gone. */
export type Change = [way: string[], json?: string]
export type Records = Record<string, Record<string, unknown>>

const file = (): string => join(here.data, 'records.jsonl')
const lineOf = (changes: Change[]): string =>
  `[${changes.map(([way, json]) => `[${JSON.stringify(way)}${json === undefined ? '' : `,${json}`}]`).join()}]\n`

/** Where the next line begins: whatever lies behind was cut short. */
let end = 0
let unwritten = ''

/** Adds a line; done once it is safely on the disk. One that fails is made up for by the next. */
export async function write(changes: Change[]): Promise<void> {
  if (changes.length) unwritten += lineOf(changes)
  if (!unwritten) return
  const target = await open(file(), 'a', 0o600)
  try {
    await target.truncate(end)
    await target.writeFile(unwritten)
    await target.datasync()
  } finally {
    await target.close()
  }
  end += Buffer.byteLength(unwritten)
  unwritten = ''
}

function apply(records: Records, [way, value]: [way: string[], value?: unknown]): void {
  const name = way.pop()!
  let holder = records as Record<string, unknown> | undefined
  for (const [depth, part] of way.entries()) holder = (depth ? holder?.[part] : (records[part] ??= {})) as typeof holder
  if (!holder) return
  if (value !== undefined) holder[name] = value
  // A list only ever loses its end.
  else if (Array.isArray(holder)) holder.length = Math.min(holder.length, Number(name))
  else delete holder[name]
}

async function bytesOf(path: string): Promise<Buffer> {
  return readFile(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return Buffer.alloc(0)
    throw error
  })
}

/** Earlier servers kept their messages apart from everything else. */
const EARLIER = ['state.json', 'messages.jsonl']
async function readEarlier(): Promise<Records> {
  const [tables, messages] = await Promise.all(EARLIER.map(async name => String(await bytesOf(join(here.data, name)))))
  if (!tables) return {}
  const list = messages!
    .split('\n')
    .slice(0, -1)
    .map(line => JSON.parse(line) as { id: number })
  return {
    ...(JSON.parse(tables) as Records),
    messages: Object.fromEntries(list.map(message => [message.id, message])),
  }
}

/** Reads the file, and writes it anew without what is over. */
export async function read(): Promise<Records> {
  const bytes = await bytesOf(file())
  const records = bytes.length ? {} : await readEarlier()
  for (let from = 0, to = bytes.indexOf('\n'); to >= 0; from = to + 1, to = bytes.indexOf('\n', from)) {
    for (const change of JSON.parse(bytes.toString('utf8', from, to)) as [string[], unknown?][]) apply(records, change)
  }
  await rewrite(records)
  return records
}

async function rewrite(records: Records): Promise<void> {
  const fresh = await open(`${file()}.new`, 'w', 0o600)
  try {
    for (const [table, parts] of Object.entries(records)) {
      await fresh.writeFile(
        Object.entries(parts)
          .map(([name, value]) => lineOf([[[table, name], JSON.stringify(value)]]))
          .join(''),
      )
    }
    await fresh.sync()
    end = (await fresh.stat()).size
  } finally {
    await fresh.close()
  }
  await rename(`${file()}.new`, file())
  for (const name of EARLIER) await rm(join(here.data, name), { force: true })
  unwritten = ''
}
