import { expect, test, vi } from 'vitest'

test.each([
  ['a lost answer', { timeout: true }, true],
  ['a server in trouble', { status: 500, data: { error: 'سرور به مشکل خورد' } }, true],
  ['a filter’s page', { status: 403, data: {} }, true],
  ['an ended login', { status: 401, data: { error: 'x' } }, true],
  ['a refusal', { status: 409, data: { error: 'x' } }, false],
])(
  'after %s money keeps its name as long as it may have landed, also when the browser is opened again; then the same is meant anew',
  async (_, failure, keeps) => {
    localStorage.clear()
    const keys: string[] = []
    const credit = async (fails: boolean): Promise<void> => {
      vi.resetModules()
      const { landOnce } = await import('./request-keys')
      const { ApiError } = await import('../../core/net/api')
      await landOnce('wallet:7', async key => {
        keys.push(key)
        if (fails) throw new ApiError('نشد', failure)
        return {}
      }).catch(() => {
        /* its sheet says so */
      })
    }
    for (const fails of [true, false, false]) await credit(fails)
    expect(keys[1] === keys[0]).toBe(keeps)
    expect(keys[2]).not.toBe(keys[1])
  },
)
