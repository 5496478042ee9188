import { beforeEach, expect, test, vi } from 'vitest'
import { app } from '../../core/app'
import { randomBytes } from '../../core/pure/bytes'
import { S } from '../../core/state'
import { me } from '../chat.fixture'
import { E2EE } from '../keys/e2ee'
import { openFile, sealFile } from './large-files'
import {
  _e2eeMedia,
  _plainMedia,
  _sentLocal,
  e2eeMediaAdopt,
  e2eeMediaBlob,
  e2eeMediaCached,
  e2eeMediaForget,
  e2eeMediaTrim,
  e2eeMediaUrl,
  plainMediaPut,
} from './sealed-media'
import type { Message } from '../../conversation/types'

const MIB = 1_048_576
let live: Set<string>
const download = vi.fn<(path: string) => Promise<Blob>>()

beforeEach(() => {
  live = new Set()
  let made = 0
  vi.spyOn(URL, 'createObjectURL').mockImplementation(() => {
    live.add(`blob:${++made}`)
    return `blob:${made}`
  })
  vi.spyOn(URL, 'revokeObjectURL').mockImplementation(url => {
    live.delete(url)
  })
  _e2eeMedia.clear()
  download.mockReset()
  Object.assign(S, { me, messages: [] })
  app.mimeFor = name => (name.endsWith('.webm') ? 'video/webm' : 'application/octet-stream')
})

async function file(id: number, fields: object = {}): Promise<Message> {
  const { cipher, fk, fiv } = await E2EE.encryptFileBytes(new Uint8Array([1, 2, 3]))
  app.downloadWithProgress = download.mockResolvedValue(new Blob([cipher]))
  return {
    id,
    type: 'voice',
    file_path: '/uploads/sealed',
    file_name: 'note.webm',
    _encFile: { fk, fiv },
    ...fields,
  } as Message
}

test('two viewers share one download; the file has its own type, and a second record of the message finds it', async () => {
  const message = await file(1)
  const [one, two] = await Promise.all([e2eeMediaUrl(message), e2eeMediaUrl({ ...message })])
  expect(one).toBe(two)
  expect(download).toHaveBeenCalledOnce()
  expect([message.file_path, message._cipherFile]).toEqual([one, '/uploads/sealed'])
  const blob = await e2eeMediaBlob(message)
  expect([blob.type, new Uint8Array(await blob.arrayBuffer())]).toEqual(['audio/webm', new Uint8Array([1, 2, 3])])
  expect(e2eeMediaCached({ ...message, file_path: '/uploads/sealed', _cipherFile: undefined })).toBe(one)
})

test('whoever ends a download ends it for nobody else', async () => {
  const message = await file(1)
  download.mockRejectedValueOnce(new DOMException('', 'AbortError'))
  const stop = new AbortController()
  const first = e2eeMediaUrl(message, undefined, stop.signal)
  const second = e2eeMediaUrl({ ...message })
  stop.abort()
  await expect(first).rejects.toThrow()
  expect(await second).toBe('blob:1')
})

test('a failed download is tried again, a dropped one leaves nothing behind, a path from elsewhere is never fetched', async () => {
  const message = await file(1)
  download.mockRejectedValueOnce(new Error('دانلود ناموفق بود'))
  await expect(e2eeMediaUrl(message)).rejects.toThrow('دانلود ناموفق بود')
  const dropped = e2eeMediaUrl(message)
  e2eeMediaForget(1)
  await expect(dropped).rejects.toThrow()
  expect(live.size).toBe(0)
  expect(await e2eeMediaUrl(message)).toMatch(/^blob:/)
  download.mockClear()
  const spy = await file(2, { file_path: 'https://spy.example/x' })
  await expect(e2eeMediaUrl(spy)).rejects.toThrow()
  expect(download).not.toHaveBeenCalled()
})

test.each([
  [
    'isn’t allowed',
    () => {
      throw new TypeError('refused')
    },
  ],
  [
    'doesn’t start',
    function (this: Worker) {
      setTimeout(() => this.onerror!(new ErrorEvent('error')))
    },
  ],
])('a large file is sealed and opened by the page itself where a worker %s', async (_, start) => {
  vi.stubGlobal(
    'Worker',
    Object.assign(
      function (this: Worker) {
        start.call(this)
      },
      {
        prototype: {
          postMessage() {
            /* nobody hears it */
          },
          terminate() {
            /* it never ran */
          },
        },
      },
    ),
  )
  const large = new Blob([new Uint8Array(MIB).fill(7)])
  const opened = await openFile(await sealFile(large, randomBytes(32)), 'video/webm')
  expect([opened.type, new Uint8Array(await opened.arrayBuffer()).every(byte => byte === 7)]).toEqual([
    'video/webm',
    true,
  ])
  vi.unstubAllGlobals()
})

test('a file that is sealed again after a restart gives the same bytes, key and upload; one other bit, or another secret, gives others of each', async () => {
  const secret = randomBytes(32)
  const seal = async (words: string, by = secret): Promise<string[]> => {
    const { bytes, fk, fiv, uploadId } = await sealFile(new Blob([words]), by)
    return [await bytes.text(), fk, fiv, uploadId]
  }
  const first = await seal('film 1')
  expect(await seal('film 1')).toEqual(first)
  for (const other of [await seal('film 2'), await seal('film 1', randomBytes(32))])
    expect(other.filter(part => first.includes(part))).toEqual([])
  expect(first[3]).toMatch(/^[a-z0-9]{16}$/)
})

test('opened files of other chats stay within the budget, the least recently used go first', () => {
  for (const id of [1, 2, 3, 4]) {
    _sentLocal.set(`c${id}`, Object.defineProperty(new File([], 'a'), 'size', { value: 80 * MIB }))
    e2eeMediaAdopt({ id, sender_id: me.id, client_id: `c${id}` } as Message)
  }
  e2eeMediaCached({ id: 2, _encFile: {} } as Message)
  S.messages = [{ id: 1 } as Message]
  e2eeMediaTrim()
  expect([..._e2eeMedia.keys()]).toEqual([1, 4, 2])
  expect(live.size).toBe(3)
})

test('the forty-first plain file pushes out the oldest', () => {
  for (let n = 0; n < 41; n++) plainMediaPut(`/uploads/${n}`, new Blob())
  plainMediaPut('/uploads/5', 'blob:new')
  expect([_plainMedia.size, _plainMedia.has('/uploads/0'), _plainMedia.get('/uploads/5'), live.size]).toEqual([
    40,
    false,
    'blob:new',
    39,
  ])
})
