// @vitest-environment node
import { mkdtemp, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { here } from './here'
import { read } from './journal'
import { loadState, longList, saveState, table, whenSaved } from './state'

interface Order {
  id: number
  paid?: boolean
  note?: string | null
}
const shop = table('shop', () => ({ last: 0, open: true, orders: {} as Record<number, Order>, sums: [] as number[] }))
const letters = longList<{ id: number; words: string }>('letters')

beforeEach(async () => {
  here.data = await mkdtemp(join(tmpdir(), 'vesk-state-'))
  await loadState()
})

test('records of an older server get new fields, and those of a subsystem that is not loaded survive', async () => {
  await writeFile(join(here.data, 'state.json'), '{"shop":{"last":7},"stories":{"list":[1]}}')
  await loadState()
  expect(shop).toEqual({ last: 7, open: true, orders: {}, sums: [] })
  shop.last++
  await saveState()
  expect(await read()).toEqual({ shop: { last: 8, open: true, orders: {}, sums: [] }, stories: { list: [1] } })
})

test('whatever was changed in place is there after a restart', async () => {
  const steps: (() => void)[] = [
    () => {
      shop.orders[1] = { id: 1 }
      shop.orders[2] = { id: 2, note: null }
      shop.sums.push(5, 6, 7)
    },
    () => {
      shop.orders[1]!.paid = true
      delete shop.orders[2]
      shop.sums.splice(0, 2)
    },
    () => {
      shop.orders = { 3: { id: 3 } }
      shop.sums = []
      letters.list.set(9, { id: 9, words: 'سل' })
      letters.changed(letters.list.get(9)!)
    },
    () => {
      delete shop.orders[3]
      shop.sums.push(1)
      letters.list.get(9)!.words += 'ام'
      letters.changed(letters.list.get(9)!)
    },
    () => {
      letters.list.set(10, { id: 10, words: 'نه' })
      letters.changed(letters.list.get(10)!)
    },
    () => {
      letters.forget(letters.list.get(10)!)
    },
  ]
  for (const step of steps) {
    step()
    await saveState()
    const before = structuredClone(shop)
    await loadState()
    expect(shop).toEqual(before)
  }
  expect([...letters.list.values()]).toEqual([{ id: 9, words: 'سلام' }])
})

test('nobody is told of a change before it is saved, not even when saving failed at first', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const good = here.data
  here.data = join(good, 'missing')
  const told: unknown[] = []
  shop.last = 1
  whenSaved(() => told.push('first'))
  await expect(saveState()).rejects.toThrow('ENOENT')
  expect(told).toEqual([])
  here.data = good
  whenSaved(() => told.push('second'))
  await saveState()
  expect(told).toEqual(['first', 'second'])
  expect((await read()).shop).toMatchObject({ last: 1 })
})
