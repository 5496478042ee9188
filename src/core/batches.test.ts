import { expect, test } from 'vitest'
import { inBatches } from './batches'

test('a long list leaves the page its turns and keeps its order', async () => {
  let turns = 0
  const page = setInterval(() => turns++)
  const busy = async (item: number): Promise<number> => {
    const end = performance.now() + 2
    while (performance.now() < end);
    return item * 2
  }
  const items = Array.from({ length: 100 }, (_, i) => i)
  expect(await inBatches(items, busy)).toEqual(items.map(item => item * 2))
  clearInterval(page)
  expect(turns).toBeGreaterThan(2)
})

test('a failure ends the work', async () => {
  await expect(
    inBatches([1, 2], item => (item === 2 ? Promise.reject(new Error('no')) : Promise.resolve(item))),
  ).rejects.toThrow('no')
})
