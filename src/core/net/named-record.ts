// A browser on a full phone takes no record any more, but still makes an empty database: there the name can be the record.
// Like the other databases of the device it never throws.

const BEGINS = 'vesk-says:'
let names: string[] = []
let turn: Promise<void> = Promise.resolve()

/** What was named before this page began. */
export async function readNamed<T>(): Promise<T[]> {
  try {
    // Some browsers don't list their databases.
    const all = (await indexedDB.databases?.()) ?? []
    const found = all.flatMap(({ name }) => (name?.startsWith(BEGINS) ? name : []))
    names.push(...found)
    return found.map(name => JSON.parse(name.slice(BEGINS.length)) as T)
  } catch {
    return [] /* forbidden storage */
  }
}

/** Takes the place of what was named before; without a record none stays. */
export function nameRecord(record?: object): Promise<void> {
  return (turn = turn.then(async () => {
    const name = record && BEGINS + JSON.stringify(record)
    if (name && !(await isMade(name))) return
    for (const old of names) indexedDB.deleteDatabase(old)
    names = name ? [name] : []
  }))
}

function isMade(name: string): Promise<boolean> {
  return new Promise<boolean>((resolve, reject) => {
    const request = indexedDB.open(name)
    request.onerror = reject
    request.onsuccess = () => {
      request.result.close()
      resolve(true)
    }
  }).catch(() => false)
}
