import { expect, test, vi } from 'vitest'

test('money whose answer got lost keeps its name when the browser is opened again; once it has landed the same is meant anew', async () => {
  const keys: string[] = []
  const credit = async (fails: boolean): Promise<void> => {
    vi.resetModules()
    const { landOnce } = await import('./request-keys')
    const { ApiError } = await import('../../core/net/api')
    await landOnce('wallet:7', async key => {
      keys.push(key)
      if (fails) throw new ApiError('سرور دیر جواب داد', { timeout: true })
      return {}
    }).catch(() => { /* its sheet says so */ })
  }
  for (const fails of [true, false, false]) await credit(fails)
  expect(keys[1]).toBe(keys[0])
  expect(keys[2]).not.toBe(keys[0])
})
