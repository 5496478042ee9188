import { expect, test, vi } from 'vitest'
import type { ShellSim } from './shell'

await import('./shell')
const { shellSim } = window as unknown as { shellSim: ShellSim }
const { plugin, shell, shellFileAddress, shellJson } = await import('../src/core/shell')

test('a refusal lasts: the system asks only once', async () => {
  const push = plugin('Push')!
  expect(await push.checkPermission()).toEqual({ receive: 'prompt' })
  shellSim.willAnswer('denied')
  expect(await push.requestPermission()).toEqual({ receive: 'denied' })
  shellSim.willAnswer('granted')
  expect(await push.requestPermission()).toEqual({ receive: 'denied' })
  expect(shell('notifEnabled')).toBe(false)
  shellSim.setNotifications('granted')
  expect(shell('notifEnabled')).toBe(true)
})

test('what is shared in waits, is handed over once, and its copies go when the page has used them', async () => {
  const heard = vi.fn()
  addEventListener('vesk:share', heard)
  await shellSim.share({ text: 'سلام', files: [new File(['abc'], 'a.txt', { type: 'text/plain' })] })
  expect(heard).toHaveBeenCalledOnce()

  const shared = shellJson<{ text: string; files: { path: string; name: string }[] }>('shareTake')
  expect(shared).toMatchObject({ text: 'سلام', files: [{ name: 'a.txt' }] })
  expect(shellJson('shareTake')).toBeUndefined()

  const address = shellFileAddress(shared!.files[0]!.path)!
  expect((await fetch(address)).status).toBe(200)
  shell('shareClear')
  await vi.waitFor(async () => expect((await fetch(address)).status).toBe(404))
})

test('each call is noted with its values', () => {
  shell('pushInhouse', true, 'https://a.example', 'token')
  expect(shellSim.calls.at(-1)).toEqual({ name: 'pushInhouse', values: [true, 'https://a.example', 'token'] })
})
