// @vitest-environment node
import { appendFile, mkdtemp, readFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { here } from './here'
import { journal } from './journal'
import { loadState, saveState } from './state'

interface Page { id: number; words: string }
const book = journal<Page>('book')

beforeEach(async () => {
  here.data = await mkdtemp(join(tmpdir(), 'vesk-journal-'))
  await loadState()
})
const write = (id: number, words: string): void => {
  const page = book.list.get(id) ?? { id, words }
  page.words = words
  book.list.set(id, page)
  book.changed(page)
}
const file = (): Promise<string> => readFile(join(here.data, 'book.jsonl'), 'utf8')

test('a change adds a line, and the last one counts', async () => {
  write(1, 'first')
  await saveState()
  write(2, 'second')
  write(1, 'corrected')
  await saveState()
  expect((await file()).split('\n')).toHaveLength(4)
  await loadState()
  expect([...book.list.values()]).toEqual([{ id: 1, words: 'corrected' }, { id: 2, words: 'second' }])
})

test('a line that was cut short by a crash is dropped and spoils none that follow', async () => {
  write(1, 'whole')
  await saveState()
  await appendFile(join(here.data, 'book.jsonl'), '{"id":2,"wor')
  await loadState()
  write(3, 'later')
  await saveState()
  await loadState()
  expect([...book.list.keys()]).toEqual([1, 3])
})

test('a save that fails is made up for by the next one', async () => {
  write(1, 'one')
  await saveState()
  const good = here.data
  here.data = join(good, 'missing')
  write(2, 'two')
  await expect(saveState()).rejects.toThrow('ENOENT')
  here.data = good
  await saveState()
  await loadState()
  expect([...book.list.keys()]).toEqual([1, 2])
})
