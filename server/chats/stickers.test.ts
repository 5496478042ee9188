// @vitest-environment node
import { readFileSync } from 'node:fs'
import { beforeAll, expect, test } from 'vitest'
import { Someone } from './chat.fixture'
import '.'
import { trialServer } from '../ground/trial'

trialServer()

interface Catalog {
  mine: { id: number; file_path: string; kind: string }[]
  packs: { id: number }[]
  featured: { id: number }[]
}

let sara: Someone, reza: Someone
beforeAll(async () => {
  ;[sara, reza] = await Promise.all([Someone.called('sara'), Someone.called('reza')])
})
const catalog = (who: Someone): Promise<Catalog> => who.ask<Catalog>('GET /stickers')
const ids = (packs: { id: number }[]): number[] => packs.map(({ id }) => id)

function upload(type: string, kind: string, bytes: BlobPart = 'GIF89a', name = 'saved.gif'): FormData {
  const form = new FormData()
  form.append('file', new File([bytes], name, { type }))
  form.append('kind', kind)
  return form
}

test('each person has a panel of their own, in their own order', async () => {
  expect([ids((await catalog(sara)).packs), ids((await catalog(sara)).featured)]).toEqual([[1], [2]])
  await sara.ask('POST /stickers/packs/2/install', { on: true })
  // A pack that isn't in the panel doesn't come in by the order, and none gets lost.
  await sara.ask('POST /stickers/packs/order', { ids: [2, 99] })
  expect([ids((await catalog(sara)).packs), ids((await catalog(reza)).packs)]).toEqual([[2, 1], [1]])
  expect(await sara.ask('GET /stickers/lookup?path=/stickers/tea.svg')).toMatchObject({
    pack: { id: 2, installed: true },
    saved: false,
  })
  await sara.ask('POST /stickers/packs/1/install', { on: false })
  expect(ids((await catalog(sara)).packs)).toEqual([2])
  expect((await sara.ask('POST /stickers/packs/99/install', { on: true })).status).toBe(404)
})

test('one’s own pictures are one’s own: others may keep what they were sent, but delete only theirs', async () => {
  for (const [type, kind] of [
    ['text/html', 'gif'],
    ['image/gif', 'video'],
  ] as const)
    expect((await sara.ask('POST /stickers/mine', upload(type, kind))).status).toBe(400)
  await sara.ask('POST /stickers/mine', upload('image/gif', 'gif'))
  const [mine] = (await catalog(sara)).mine
  expect(mine).toMatchObject({ kind: 'gif', file_path: expect.stringMatching(/^\/uploads\/.*\.gif$/) as string })
  const chat = await sara.chatWith(reza)
  expect((await sara.send(chat, { type: 'image', file_path: mine!.file_path })).message).toMatchObject({
    type: 'image',
  })
  for (let times = 0; times < 2; times++) await reza.ask('POST /stickers/save', { path: mine!.file_path, kind: 'gif' })
  expect((await reza.ask('POST /stickers/save', { path: '/uploads/nowhere.gif', kind: 'gif' })).status).toBe(404)
  await reza.ask(`DELETE /stickers/mine/${mine!.id}`)
  expect([(await catalog(sara)).mine.length, (await catalog(reza)).mine.length]).toEqual([1, 1])
  await sara.ask(`DELETE /stickers/mine/${mine!.id}`)
  expect([(await catalog(sara)).mine, (await catalog(reza)).mine.length]).toEqual([[], 1])
  // Nobody can name just any file.
  expect((await sara.send(chat, { type: 'sticker', file_path: '/uploads/x.gif' })).error).toBeTruthy()
})

test('a film is put aside as it is, a broken or an empty one isn’t', async () => {
  const film = readFileSync('server/world/demo-clip.webm')
  const files: [type: string, bytes: BlobPart, taken: boolean][] = [
    ['video/webm', film, true],
    ['video/mp4', '\0\0\0\x20ftypisom', true],
    ['video/quicktime', '\0\0\0\x14ftypqt  ', true],
    ['video/webm', 'bytes', false],
    ['video/mp4', '', false],
    ['image/gif', film, false],
    ['video/x-matroska', film, false],
  ]
  const statuses: number[] = []
  for (const [type, bytes] of files)
    statuses.push((await sara.ask('POST /stickers/mine', upload(type, 'gif', bytes, 'clip.webm'))).status)
  expect(statuses).toEqual(files.map(([, , taken]) => (taken ? 204 : 400)))
  const { mine } = await catalog(sara)
  const chat = await sara.chatWith(reza)
  expect((await sara.send(chat, { type: 'image', file_path: mine[2]!.file_path })).message).toMatchObject({
    type: 'image',
    file_path: mine[2]!.file_path,
  })
})
