// Records that are too many to be written anew after each change: one line a change in a file of their own, the last line counts.
import { open, readFile, rename } from 'node:fs/promises'
import { join } from 'node:path'
import { here } from './here'
import { keptApart } from './state'

export interface Journal<T> {
  list: Map<number, T>
  /** Tells that a record is new or has changed: only then is it saved. */
  changed: (record: T) => void
}

export function journal<T extends { id: number }>(name: string): Journal<T> {
  const list = new Map<number, T>()
  let unsaved = new Set<T>()
  /** A line may have been cut short, so nothing may follow it. */
  let torn = false
  const file = (): string => join(here.data, `${name}.jsonl`)
  const lines = (records: Iterable<T>): string => Array.from(records, record => `${JSON.stringify(record)}\n`).join('')

  async function write(path: string, flags: string, text: string): Promise<void> {
    const target = await open(path, flags, 0o600)
    try {
      await target.writeFile(text)
      await target.sync()
    } finally { await target.close() }
  }

  async function writeAll(): Promise<void> {
    await write(`${file()}.new`, 'w', lines(list.values()))
    await rename(`${file()}.new`, file())
    torn = false
  }

  keptApart({
    name,
    async load() {
      list.clear()
      unsaved = new Set()
      const text = await readFile(file(), 'utf8').catch((error: NodeJS.ErrnoException) => {
        if (error.code === 'ENOENT') return ''
        throw error
      })
      const written = text.split('\n')
      // Without a line's end the server was killed while writing it, and nobody was told that it was saved.
      torn = written.pop() !== ''
      for (const line of written) {
        const record = JSON.parse(line) as T
        list.set(record.id, record)
      }
      if (torn || written.length > list.size * 2 + 1000) await writeAll()
    },
    async save() {
      if (!unsaved.size) return
      const now = unsaved
      unsaved = new Set()
      try { await (torn ? writeAll() : write(file(), 'a', lines(now))) } catch (error) {
        torn = true
        for (const record of now) unsaved.add(record)
        throw error
      }
    },
    all: () => Object.fromEntries(list),
  })
  return { list, changed: record => { unsaved.add(record) } }
}
