import { expect, test, vi } from 'vitest'
import { OFF_DB, openDb } from './db'

test('a database that never answers is waited for once; when it answers again, it is used again', async () => {
  vi.useFakeTimers()
  const open = vi.spyOn(indexedDB, 'open').mockReturnValue({} as IDBOpenDBRequest)
  const givesUpAfter = async (): Promise<number> => {
    const began = Date.now()
    const opening = expect(openDb(OFF_DB)).rejects.toThrow('does not answer')
    await vi.runAllTimersAsync()
    await opening
    return Date.now() - began
  }
  expect(await givesUpAfter()).toBeGreaterThan(2000)
  expect(await givesUpAfter()).toBeLessThan(500)
  open.mockRestore()
  vi.useRealTimers()
  const db = await openDb(OFF_DB)
  expect([...db.objectStoreNames]).toEqual(['kv', 'msgs'])
  db.close()
})
