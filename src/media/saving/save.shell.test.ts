import { expect, test } from 'vitest'
import type { ShellSim } from '../../../shell/shell'

await import('../../../shell/shell')
const { shellSim } = window as unknown as { shellSim: ShellSim }
const { saveToDevice } = await import('./save')

const MIB = 1_048_576
const steps = (): string[] =>
  shellSim.calls
    .splice(0)
    .map(({ name }) => name)
    .filter(name => name.startsWith('save'))

test('a file goes to the phone in slices that are whole by themselves', async () => {
  const words = '0123456'.repeat(MIB / 7 + 1).slice(0, MIB + 1)
  expect(await saveToDevice(new Blob([words]), 'عکس.jpg')).toBe('در گالری ذخیره شد ✅')
  expect(steps()).toEqual(['saveStart', 'saveChunk', 'saveChunk', 'saveChunk', 'saveFinish'])
  const [saved] = shellSim.savedFiles
  expect([saved!.name, saved!.type]).toEqual(['عکس.jpg', 'image/jpeg'])
  expect((await saved!.text()) === words).toBe(true)

  await saveToDevice(new Blob([]), '../..\u202Etxt.exe')
  expect(steps()).toEqual(['saveStart', 'saveFinish'])
  expect(shellSim.savedFiles.at(-1)!.name).not.toMatch(/^\.|\/|\u202E/)
})

test('two saved at once stay two files', async () => {
  const before = shellSim.savedFiles.length
  await Promise.all(['a', 'b'].map(sign => saveToDevice(new Blob([sign.repeat(MIB)]), sign)))
  const saved = await Promise.all(shellSim.savedFiles.slice(before).map(file => file.text()))
  expect(saved.map(text => [text.length, new Set(text).size])).toEqual([
    [MIB, 1],
    [MIB, 1],
  ])
  steps()
})

test('a full phone says so and keeps no half of it; the next file goes through', async () => {
  const before = shellSim.savedFiles.length
  shellSim.leaveRoom(MIB)
  await expect(saveToDevice(new Blob([new Uint8Array(2 * MIB)]), 'film.mp4')).rejects.toThrow('حافظهٔ گوشی پر است')
  expect(steps().at(-1)).toBe('saveAbort')
  expect(shellSim.savedFiles).toHaveLength(before)
  shellSim.leaveRoom(MIB)
  expect(await saveToDevice(new Blob(['x']), 'x')).toContain('ذخیره شد')
})
