import { expect, test, vi } from 'vitest'
// eslint-disable-next-line import/default -- as in the code
import fileWorker from './file-worker?worker&url'

test('the page may run the worker for large files from its source, and no script that lies elsewhere', async () => {
  vi.stubGlobal('trustedTypes', { createPolicy: (_name: string, rules: TrustedTypePolicyOptions) => rules })
  const { ownScript } = await import('../../core/markup')
  expect(ownScript(fileWorker)).toBe(fileWorker)
  expect(() => ownScript('/uploads/file-worker.ts?worker_file')).toThrow()
})
