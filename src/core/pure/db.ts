// The object databases. The page and the background worker open "vesk-e2ee" side by side, so neither ever raises a version.

/** The cache of media from the server, beside the databases. */
export const MEDIA_CACHE = 'vesk-media'
export const OFF_DB = 'vesk-off'
export const OFF_STORES = ['kv', 'msgs'] as const
/** Storing a film takes seconds on a slow phone, and whatever shares its database would wait for that. */
export const FILES_DB = 'vesk-files'
export const FILES_STORE = 'files'
const KEY_DB = 'vesk-e2ee'
const KEY_STORE = 'k'

const STORES = { [OFF_DB]: OFF_STORES, [FILES_DB]: [FILES_STORE], [KEY_DB]: [KEY_STORE] } as const

/** Some browsers leave an opening without any answer: the first is waited for longer, and nobody waits so long again. */
const FIRST_ANSWER_MS = 5000
const NEXT_ANSWER_MS = 300
let patience = FIRST_ANSWER_MS

/** Opens a database at version 1 and makes its stores when it is new. */
export function openDb(name: keyof typeof STORES): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(name, 1)
    let givenUp = false
    const limit = setTimeout(() => {
      givenUp = true
      patience = NEXT_ANSWER_MS
      reject(new Error(`${name} does not answer`))
    }, patience)
    request.onupgradeneeded = () => {
      for (const store of STORES[name]) {
        if (!request.result.objectStoreNames.contains(store)) request.result.createObjectStore(store)
      }
    }
    const answered = (settle: () => void) => (): void => {
      clearTimeout(limit)
      patience = FIRST_ANSWER_MS
      settle()
    }
    request.onsuccess = answered(() => (givenUp ? request.result.close() : resolve(request.result)))
    request.onerror = answered(() => reject(request.error ?? new Error(`${name} does not open`)))
    request.onblocked = answered(() => reject(new Error(`${name} is blocked`)))
  })
}

/** Runs one step on a store in its own transaction; settles once it is really written. */
export function inStore<T>(
  db: IDBDatabase,
  store: string,
  mode: IDBTransactionMode,
  step: (store: IDBObjectStore) => IDBRequest<T>,
): Promise<T> {
  return new Promise((resolve, reject) => {
    const transaction = db.transaction(store, mode)
    const request = step(transaction.objectStore(store))
    transaction.oncomplete = () => resolve(request.result)
    transaction.onabort = transaction.onerror = () =>
      reject(transaction.error ?? request.error ?? new Error('not stored'))
  })
}

/** One read from the key database, for readers that need it only now and then. */
export async function readKeyStore<T>(key: string): Promise<T | undefined> {
  const db = await openDb(KEY_DB)
  try {
    return await inStore<T>(db, KEY_STORE, 'readonly', store => store.get(key) as IDBRequest<T>)
  } finally {
    db.close()
  }
}

export async function writeKeyStore(values: Record<string, unknown>): Promise<void> {
  const db = await openDb(KEY_DB)
  try {
    await new Promise<void>((resolve, reject) => {
      const transaction = db.transaction(KEY_STORE, 'readwrite')
      const store = transaction.objectStore(KEY_STORE)
      for (const [key, value] of Object.entries(values)) {
        if (value === undefined) store.delete(key)
        else store.put(value, key)
      }
      transaction.oncomplete = () => resolve()
      transaction.onabort = transaction.onerror = () => reject(transaction.error ?? new Error('not stored'))
    })
  } finally {
    db.close()
  }
}
