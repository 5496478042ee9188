import { expect, test, vi } from 'vitest'
// eslint-disable-next-line import/default -- as in the code
import fileWorker from './file-worker?worker&url'

test('the page may run the worker for large files from its source, and no script that lies elsewhere', async () => {
  vi.stubGlobal('trustedTypes', { createPolicy: (_name: string, rules: TrustedTypePolicyOptions) => rules })
  const { ownScript } = await import('../../core/markup')
  expect(ownScript(fileWorker)).toBe(fileWorker)
  expect(() => ownScript('/uploads/file-worker.ts?worker_file')).toThrow()
})

test('a large file is sealed by the page itself when the script of its worker never comes', async () => {
  vi.useFakeTimers()
  vi.stubGlobal(
    'Worker',
    class {
      postMessage = vi.fn()
      terminate = vi.fn()
    },
  )
  const { sealFile } = await import('./large-files')
  const sealed = sealFile(new Blob([new Uint8Array(600_000)]), new Uint8Array(32))
  await vi.advanceTimersByTimeAsync(12_000)
  vi.useRealTimers()
  expect((await sealed).bytes.size).toBe(600_016)
})
