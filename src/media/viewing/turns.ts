// Pictures wait for one another: over a thin line they would hold all of the browser's few connections, and nothing else would get through.
import { API_ORIGIN, API_ORIGINS, srv } from '../../core/net/origins'

/** A long film must not keep photos waiting. */
const AT_ONCE = { photo: 3, film: 2 }
const loading = { photo: 0, film: 0 }
const waiting: Record<keyof typeof AT_ONCE, (() => void)[]> = { photo: [], film: [] }

export const isStored = async (path: string): Promise<boolean> => {
  // Without the shell's token; parts of a file lie beside it with a query of their own.
  const address = srv(path).replace(/[?#].*/, '')
  try {
    // What came by another of the server's addresses is here all the same.
    for (const origin of API_ORIGINS)
      if (await caches.match(address.replace(API_ORIGIN, origin), { ignoreVary: true })) return true
  } catch {
    /* a browser that keeps nothing */
  }
  return false
}

/** A place that is drawn again joins the download that runs already. */
const coming = new Set<string>()

/** What lies on the device waits for no line. */
export async function inTurn<T>(kind: keyof typeof AT_ONCE, path: string, load: () => Promise<T>): Promise<T> {
  const isFull = (): boolean => loading[kind] >= AT_ONCE[kind]
  if (coming.has(path) || (isFull() && (await isStored(path)))) return load()
  if (isFull())
    await new Promise<void>(go => {
      waiting[kind].push(go)
    })
  loading[kind]++
  coming.add(path)
  try {
    return await load()
  } finally {
    loading[kind]--
    coming.delete(path)
    // What was scrolled to last is being looked at.
    waiting[kind].pop()?.()
  }
}
