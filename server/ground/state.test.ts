// @vitest-environment node
import { mkdtemp, readFile, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { here } from './here'
import { loadState, saveState, table } from './state'

const shop = table('shop', () => ({ last: 0, open: true }))

let file: string
beforeEach(async () => {
  here.data = await mkdtemp(join(tmpdir(), 'vesk-state-'))
  file = join(here.data, 'state.json')
})
const read = async (): Promise<unknown> => JSON.parse(await readFile(file, 'utf8'))

test('records of an older server get new fields, and those of a subsystem that is not loaded survive', async () => {
  await writeFile(file, '{"shop":{"last":7},"stories":{"list":[1]}}')
  await loadState()
  expect(shop).toEqual({ last: 7, open: true })
  shop.last++
  await saveState()
  expect(await read()).toEqual({ shop: { last: 8, open: true }, stories: { list: [1] } })
})

test('a damaged file stops the start and stays as it is', async () => {
  await writeFile(file, '{"shop":')
  await expect(loadState()).rejects.toThrow('JSON')
  expect(await readFile(file, 'utf8')).toBe('{"shop":')
})

test('a save that fails does not keep the next one from working', async () => {
  await loadState()
  const good = here.data
  here.data = join(good, 'missing')
  await expect(saveState()).rejects.toThrow('ENOENT')
  here.data = good
  await saveState()
  expect(await read()).toEqual({ shop: { last: 0, open: true } })
})
