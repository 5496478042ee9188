import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { formWithoutTraces, TELLS_MORE, withoutTraces } from './without-traces'

const folder = 'tests/helpers/telling/'
const picked = (name: string, type = ''): File => new File([readFileSync(folder + name)], name, { type })
const textOf = async (file: Blob): Promise<string> => Buffer.from(await file.arrayBuffer()).toString('latin1')

// Each was given a place, a device and its serial number by a tool that photographers use, wherever its format has room for them.
test.each([
  ['photo.jpg', '\xff\xda'],
  ['photo.png', 'IDAT'],
  ['photo.webp', 'VP8 '],
  ['photo.gif', '\x2c\0\0'],
  ['photo.heic', 'mdat'],
  ['moving.avif', 'tref'],
  ['film.mp4', 'mdat'],
  ['film.webm', '\x1f\x43\xb6\x75'],
  ['song.m4a', 'mdat'],
  ['song.mp3', '\xff\xf3'],
])('%s leaves without its place and device, and what is seen and heard stays', async (name, content) => {
  const before = picked(name)
  const after = (await withoutTraces(before))!
  const [told, tells] = [await textOf(before), await textOf(after)]
  expect(told).toMatch(/Teheran/)
  expect(tells).not.toMatch(/Teheran|35\.7|51\.3|GPS|http/)
  const at = told.indexOf(content)
  expect(tells).toContain(told.slice(at, at + 30))
  // The tables of a film name places within the file.
  if (!name.startsWith('photo')) expect([after.size, tells.indexOf(content)]).toEqual([before.size, at])
})

test('a photo that was taken upright stays so and music keeps its title', async () => {
  for (const photo of ['photo.jpg', 'photo.png'])
    expect(await textOf((await withoutTraces(picked(photo)))!)).toContain('\x01\x12\0\x03\0\0\0\x01\0\x06')
  for (const song of ['song.m4a', 'song.mp3'])
    expect(await textOf((await withoutTraces(picked(song)))!)).toMatch(/Soltan-e Ghalbha.+Aref/s)
})

test('pictures and films lose their names, whatever they are called; documents and music stay as they are', async () => {
  const form = new FormData()
  for (const [own, name, type] of [
    ['photo.jpg', 'Sara Ahmadi 2026.JPG', 'image/jpeg'],
    ['film.mp4', 'Sara.mov', ''],
    ['song.m4a', 'Aref.m4a', 'audio/mp4'],
  ] as const)
    form.append('files', new File([picked(own)], name, { type }))
  // These begin nearly as films and pictures do.
  const letters = ['The free ones are those who write', 'BMI,height,weight']
  for (const words of letters) form.append('files', new File([words], 'Sara.txt', { type: 'text/plain' }))
  const sent = (await formWithoutTraces(form)).getAll('files') as File[]
  expect(sent.map(({ name }) => name)).toEqual(['photo.jpg', 'video.mov', 'Aref.m4a', 'Sara.txt', 'Sara.txt'])
  expect(await Promise.all(sent.slice(3).map(textOf))).toEqual(letters)
})

test.each([
  ['OggS', 'film.ogv', 'video/ogg'],
  ['II*\0', 'IMG_1.dng', ''],
])('what may tell a place and can’t be read here doesn’t leave: %s', async (begins, name, type) => {
  const form = new FormData()
  form.append('file', new File([begins], name, { type }))
  await expect(formWithoutTraces(form)).rejects.toThrow(TELLS_MORE)
})

test('damaged files leave no larger than they are, or not at all, and none ends in an accident', async () => {
  let seed = 7
  const random = (most: number): number => {
    seed = (Math.imul(seed, 1103515245) + 12345) & 0x7fffffff
    return Math.floor((seed / 0x80000000) * most)
  }
  for (const name of readdirSync(folder)) {
    const whole = readFileSync(folder + name)
    for (let times = 0; times < 40; times++) {
      const bytes = Uint8Array.from(whole.subarray(0, 16 + random(whole.length - 16)))
      for (let flips = random(4); flips; flips--) bytes[random(bytes.length)] = random(256)
      const after = await withoutTraces(new File([bytes], name))
      expect(after?.size ?? 0, `${name}, ${times}`).toBeLessThan(bytes.length + 50)
    }
  }
})

test('of a large film only slices are read', async () => {
  const film = picked('film.mp4')
  const gap = new Blob([new Uint8Array(8 * 1_048_576)])
  const head = new DataView(new ArrayBuffer(8))
  head.setUint32(0, gap.size + 8)
  head.setUint32(4, 0x6d646174)
  let read = 0
  const { slice } = Blob.prototype
  Blob.prototype.slice = function (...given) {
    const part = slice.apply(this, given)
    const all = part.arrayBuffer.bind(part)
    part.arrayBuffer = () => {
      read += part.size
      return all()
    }
    return part
  }
  try {
    await withoutTraces(new File([film.slice(0, 28), head, gap, film.slice(28)], 'film.mp4'))
  } finally {
    Blob.prototype.slice = slice
  }
  expect(read).toBeLessThan(1_048_576)
})
