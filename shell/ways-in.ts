// Links and content that other apps hand to this one.
import type { ShellBridge } from '../src/core/shell'
import { change, phone } from './phone-state'

/** A larger file isn't copied in. */
const MOST_BYTES = 100 * 1024 * 1024
const FOLDER = '/_shell-files/'

/** The shell's own folder for copies. */
async function copies<T>(mode: IDBTransactionMode, step: (files: IDBObjectStore) => IDBRequest<T>): Promise<T> {
  const opening = indexedDB.open('shell-sim', 1)
  opening.onupgradeneeded = () => opening.result.createObjectStore('files')
  const db = await answered(opening)
  try {
    return await answered(step(db.transaction('files', mode).objectStore('files')))
  } finally {
    db.close()
  }
}

function answered<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error ?? new Error('The shell keeps no files here'))
  })
}

// As in a real web view, the shell answers requests for its own files before any network or worker does.
const network = window.fetch.bind(window)
window.fetch = async (request, options) => {
  const path = typeof request === 'string' && request.startsWith(FOLDER) && request.slice(FOLDER.length)
  if (!path) return network(request, options)
  const file = await copies<ArrayBuffer | undefined>('readonly', files => files.get(path))
  return file ? new Response(file) : new Response(null, { status: 404 })
}

export const fileAddress = (path: string): string => FOLDER + path

export const wayInMembers: Pick<ShellBridge, 'linkTake' | 'shareTake' | 'shareClear'> = {
  linkTake: () => {
    const { link } = phone
    change({ link: '' })
    return link
  },
  shareTake: () => {
    const { share } = phone
    change({ share: null })
    return share ? JSON.stringify(share) : ''
  },
  shareClear: () => {
    void copies('readwrite', files => files.clear())
  },
}

export const wayInControls = {
  /** Another app opens a link of the service. */
  openLink(address: string): void {
    change({ link: address })
    dispatchEvent(new Event('vesk:link'))
  },
  /** Another app shares something into this one. */
  async share({
    files = [],
    text = '',
    subject = '',
  }: {
    files?: File[]
    text?: string
    subject?: string
  }): Promise<void> {
    const taken = files.filter(file => file.size <= MOST_BYTES)
    const records = []
    for (const file of taken) {
      const path = crypto.randomUUID()
      const bytes = await file.arrayBuffer()
      await copies('readwrite', store => store.put(bytes, path))
      records.push({ path, name: file.name, mime: file.type })
    }
    change({ share: { files: records, text, subject, skipped: files.length - taken.length } })
    dispatchEvent(new Event('vesk:share'))
  },
}
