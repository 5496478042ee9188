import { expect, test, vi } from 'vitest'
import { filesGet, filesPut } from './file-copies'
import { S, type User } from '../state'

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
  expect(
    await filesPut('film', { id: 'a', file: new File(['سلام'], 'note.webm', { type: 'video/webm' }) }),
  ).not.toBeNull()
  const { id, file } = (await filesGet<{ id: string; file: File }>('film'))!.v
  expect([id, file.name, file.type, await file.text()]).toEqual(['a', 'note.webm', 'video/webm', 'سلام'])
})
