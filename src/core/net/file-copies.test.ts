import { expect, test, vi } from 'vitest'
import { filesBelow, filesDel, filesGet, filesPut } from './file-copies'
import { ck, offGet, offPut } from './offline'
import { S, type User } from '../state'

const film = new File(['سلام'], 'note.webm', { type: 'video/webm' })

test('a film that is being stored holds up no copy', async () => {
  const put = IDBObjectStore.prototype.put
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, record, key) {
    let steps = 100
    const hold = (): void => {
      if (steps--) this.get('nothing').onsuccess = hold
    }
    if ((record as { v?: object }).v) hold()
    return put.call(this, record, key)
  })
  const stored: string[] = []
  await Promise.all([
    filesPut('film', { file: film }).then(() => stored.push('film')),
    offPut('kv', 'words', 'سلام').then(() => stored.push('words')),
  ])
  expect(stored).toEqual(['words', 'film'])
})

test('what an earlier version has put among the copies is found, and taken away, there', async () => {
  S.me = { id: 6 } as User
  await offPut('kv', ck('film/a'), { v: { file: film }, at: 1 })
  await filesPut('film/b', { file: film })
  expect([(await filesBelow('film/')).sort(), (await filesGet('film/a'))?.at]).toEqual([['a', 'b'], 1])
  for (const id of ['a', 'b']) await filesDel(`film/${id}`)
  expect([await filesBelow('film/'), await offGet('kv', ck('film/a'))]).toEqual([[], null])
})

test('where no file can be stored its plain bytes are', async () => {
  S.me = { id: 5 } as User
  const put = IDBObjectStore.prototype.put
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (
    this: IDBObjectStore,
    record: { v: { file: unknown } },
    key?: IDBValidKey,
  ) {
    if (record.v.file instanceof Blob)
      throw new DOMException('Error preparing Blob/File data to be stored in object store', 'UnknownError')
    return put.call(this, record, key)
  })
  expect(await filesPut('film', { id: 'a', file: film })).not.toBeNull()
  const { id, file } = (await filesGet<{ id: string; file: File }>('film'))!.v
  expect([id, file.name, file.type, await file.text()]).toEqual(['a', 'note.webm', 'video/webm', 'سلام'])
})
