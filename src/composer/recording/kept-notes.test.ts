import { Blob as NodeBlob } from 'node:buffer'
import { expect, test, vi } from 'vitest'
import type { UploadJob } from '../upload/upload-jobs'
import type { Note } from './kept-notes'
import { play } from '../../../tests/helpers/others'

/** A freshly loaded page of this account; it has looked for what waits. */
async function openPage(
  id: number,
): Promise<typeof import('./kept-notes') & Pick<typeof import('../upload/upload-jobs'), 'upJobSave'>> {
  vi.resetModules()
  const { S } = await import('../../core/state')
  Object.assign(S, { me: { id } })
  const notes = await import('./kept-notes')
  await notes.findNotes()
  return { ...notes, upJobSave: (await import('../upload/upload-jobs')).upJobSave }
}

const noteFor = (chatId: number): Note => ({
  id: `note${chatId}`,
  chatId,
  type: 'voice',
  file: new NodeBlob(['words']) as Blob,
  name: 'voice.webm',
  duration: 2,
  samples: [1, 2],
})

test('a recording waits in its chat over restarts, for its account alone, until it is thrown away or its file is on the way', async () => {
  const first = await openPage(7)
  for (const chat of [3, 4]) await first.keepNote(noteFor(chat))

  const other = await openPage(8)
  expect([other.noteIn(3), other.notesWaiting()]).toEqual([undefined, 0])

  const again = await openPage(7)
  expect([again.noteIn(3), again.noteIn(5), again.notesWaiting()]).toMatchObject([
    { duration: 2, samples: [1, 2] },
    undefined,
    2,
  ])
  await again.dropNote('note3')
  await again.upJobSave({ tempId: -1, note: 'note4' } as UploadJob)
  expect((await openPage(7)).notesWaiting()).toBe(0)
})

test('a recording that is being sent keeps its own record until its file is stored', async () => {
  const page = await openPage(7)
  const [{ keepFile, written }, { app }] = await Promise.all([import('../upload/kept-files'), import('../../core/app')])
  Object.assign(app, { newCid: () => 'file' })
  const put = IDBObjectStore.prototype.put
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, record, key) {
    let steps = 100
    const hold = (): void => {
      if (steps--) this.get('nothing').onsuccess = hold
    }
    if (this.name === 'files') hold()
    return put.call(this, record, key)
  })
  const stored: string[] = []
  const bytes = keepFile(new NodeBlob(['words']) as File)
  await Promise.all([
    written(bytes).then(() => stored.push('file')),
    page.upJobSave({ tempId: -2, note: 'note3', bytes } as UploadJob).then(() => stored.push('job')),
  ])
  expect(stored).toEqual(['file', 'job'])
})

test('on a full phone a recording that is being sent waits in its chat after a restart, until the server has it', async () => {
  const page = await openPage(7)
  const [{ keepFile }, { upJobDel }, { app }] = await Promise.all([
    import('../upload/kept-files'),
    import('../upload/upload-jobs'),
    import('../../core/app'),
  ])
  Object.assign(app, { newCid: () => 'refused' })
  await page.keepNote(noteFor(3))
  const put = IDBObjectStore.prototype.put
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, record, key) {
    if (this.name === 'files') throw new DOMException('full', 'QuotaExceededError')
    return put.call(this, record, key)
  })
  const job = { tempId: -3, note: 'note3', bytes: keepFile(new NodeBlob(['words']) as File) } as UploadJob
  await page.upJobSave(job)
  expect((await openPage(7)).noteIn(3)?.duration).toBe(2)
  await upJobDel(job)
  expect((await openPage(7)).noteIn(3)).toBeUndefined()
})

test('a recording that the device has refused lies only in this page, until it is thrown away', async () => {
  const page = await openPage(7)
  await page.keepNote(noteFor(3))
  expect(page.isNoteUnkept()).toBe(false)
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  await page.keepNote({ ...noteFor(3), duration: 9 })
  expect(page.isNoteUnkept()).toBe(true)
  await page.dropNote('note3')
  expect(page.isNoteUnkept()).toBe(false)
})

test('whoever signs in on the same page doesn’t get it', async () => {
  const page = await openPage(7)
  const { S } = await import('../../core/state')
  await page.keepNote(noteFor(3))
  S.me = { ...S.me!, id: 8 }
  expect(page.noteIn(3)).toBeUndefined()
})

test('a recording that waits in another tab comes here once that is closed', async () => {
  let closed = false
  vi.stubGlobal('navigator', {
    locks: {
      request: async (_: string, _how: LockOptions, work: (lock: object | null) => unknown) => work(closed ? {} : null),
    },
  })
  await (await openPage(7)).keepNote(noteFor(5))
  const other = await openPage(7)
  expect(other.noteIn(5)).toBeUndefined()
  closed = true
  expect([await other.findNotes(), other.noteIn(5)]).toEqual([true, expect.objectContaining({ duration: 2 })])
  vi.unstubAllGlobals()
})

test('a recording whose chat is gone waits in its speaker’s own notes', async () => {
  const page = await openPage(7)
  const [{ app }, { S }] = await Promise.all([import('../../core/app'), import('../../core/state')])
  await page.keepNote({ ...noteFor(3), id: 'lost' })
  play(app, { refreshChats: async () => {} })
  Object.assign(S, { chats: [{ id: 9, type: 'saved' }], chatsAt: 0 })
  await page.keepLostNotes()
  expect(document.querySelector('.toast')?.textContent).toContain('ذخیره\u200Cشده')
  await vi.waitFor(async () => expect((await openPage(7)).noteIn(9)).toMatchObject({ id: 'lost', duration: 2 }))
})
