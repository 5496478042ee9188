// @vitest-environment node
import { appendFile, mkdtemp, readFile, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { here } from './here'
import { read, write } from './journal'

let file: string
beforeEach(async () => {
  here.data = await mkdtemp(join(tmpdir(), 'vesk-journal-'))
  file = join(here.data, 'records.jsonl')
  // Besides reading, this resets the journal's end and unwritten text, which outlive a test;
  // otherwise the next write would cut the new file at an old length.
  await read()
})
const put = (name: string, value: unknown): Promise<void> => write([[['book', name], JSON.stringify(value)]])

test('the last word on a record counts, and a start leaves nothing of the earlier ones', async () => {
  await put('1', 'first')
  await put('2', ['a', 'b', 'c'])
  // Removing index 1 shortens the list to one entry; removing index 2 after that changes nothing.
  await write([[['book', '1'], '"corrected"'], [['book', '2', '1']], [['book', '2', '2']]])
  await put('3', 'short-lived')
  // The way leads through a holder that doesn't exist: only the empty table 'lost' appears, and
  // the rewrite gives it no line.
  await write([[['book', '3']], [['lost', 'with', 'its holder']]])
  expect(await read()).toEqual({ book: { 1: 'corrected', 2: ['a'] }, lost: {} })
  expect(await readFile(file, 'utf8')).toBe('[[["book","1"],"corrected"]]\n[[["book","2"],["a"]]]\n')
})

test('a line that was cut short by a crash is dropped and spoils none that follow', async () => {
  await put('1', 'whole')
  await appendFile(file, '[[["book","2"],"پی')
  expect(await read()).toEqual({ book: { 1: 'whole' } })
  await put('3', 'later')
  expect(await read()).toEqual({ book: { 1: 'whole', 3: 'later' } })
})

test('a save that fails is made up for by the next one, which takes the place of what it left behind', async () => {
  await put('1', 'one')
  const good = here.data
  // Opening fails in a folder that isn't there, so the line stays in memory as unwritten.
  here.data = join(good, 'missing')
  await expect(put('2', 'two')).rejects.toThrow('ENOENT')
  here.data = good
  await appendFile(file, '[[["book","2"],"tw')
  // No new changes, yet the kept line is written, after the half line has been cut off at the last
  // good end.
  await write([])
  expect(await read()).toEqual({ book: { 1: 'one', 2: 'two' } })
})

test('a damaged file stops the start and stays as it is', async () => {
  await writeFile(file, '[[["book\n[]\n')
  // The broken line ends in a newline, so it is parsed and throws before the rewrite begins.
  await expect(read()).rejects.toThrow('JSON')
  expect(await readFile(file, 'utf8')).toBe('[[["book\n[]\n')
})
