// The app's own files on the device: one cache a release, and the older one stays until the newer one can open the app alone.
import { ENGLISH_CACHE } from '../core/i18n/held-english'
import { filesNamedBy } from './named-files'
import { MEDIA_CACHE, SHARE_CACHE, SHELL_CACHE, storable } from './stored'

const HASHED = /^\/assets\//

async function addFile(cache: Cache, path: string): Promise<void> {
  if (await cache.match(path)) return
  const answer = await fetch(path, { cache: HASHED.test(path) ? 'default' : 'no-cache' })
  if (storable(answer)) await cache.put(path, answer)
}

/** Each file on its own: one that fails must not cost the whole offline copy. */
export async function addMissing(): Promise<void> {
  const cache = await caches.open(SHELL_CACHE)
  await Promise.allSettled(__PRECACHE__.map(path => addFile(cache, path)))
  // The server may already hand out a newer page than this worker knows: then its files are needed too.
  const page = await cache.match('/')
  if (page) await Promise.allSettled(filesNamedBy(await page.text()).map(path => addFile(cache, path)))
}

async function wholePage(cache: Cache, path: string): Promise<Response | undefined> {
  const page = await cache.match(path, { ignoreSearch: true })
  if (!page) return undefined
  const files = await Promise.all(filesNamedBy(await page.clone().text()).map(file => cache.match(file)))
  return files.every(Boolean) ? page : undefined
}

/** Whether this release can open the app without a network. */
export async function isWhole(): Promise<boolean> {
  return !!await wholePage(await caches.open(SHELL_CACHE), '/')
}

/** A newer one, which has perhaps come halfway, stays: its worker goes on from there. */
export async function dropOlderReleases(): Promise<void> {
  if (!await isWhole()) return
  const names = await caches.keys(), kept = [MEDIA_CACHE, SHARE_CACHE, ENGLISH_CACHE]
  const older = names.slice(0, names.indexOf(SHELL_CACHE)).filter(name => !kept.includes(name))
  await Promise.all(older.map(name => caches.delete(name)))
}

/** Fetches what the device lacks of the files that a page names. True once all are here: before that the page would stay blank. */
export async function bringFiles(page: Response): Promise<boolean> {
  try {
    const here = await Promise.all(filesNamedBy(await page.text()).map(async file => {
      if (await heldFile(file)) return true
      const answer = await fetch(file)
      if (storable(answer)) await keepFile(file, answer.clone())
      await answer.arrayBuffer()
      return answer.ok
    }))
    return here.every(Boolean)
  } catch { return false /* the line broke */ }
}

/** A page from the newest release that holds all it needs. */
export async function heldPage(path: string): Promise<Response | undefined> {
  const older = (await caches.keys()).filter(name => name !== SHELL_CACHE).reverse()
  for (const name of [SHELL_CACHE, ...older]) {
    const page = await wholePage(await caches.open(name), path)
    if (page) return page
  }
  return undefined
}

/** A file of this release, else of an older one; an address with a query may mean the file without it. */
export async function heldFile(request: Request | string): Promise<Response | undefined> {
  return await caches.match(request, { cacheName: SHELL_CACHE, ignoreVary: true })
    ?? await caches.match(request, { ignoreVary: true })
    ?? await caches.match(request, { ignoreVary: true, ignoreSearch: true })
}

export async function keepFile(request: Request | string, answer: Response): Promise<void> {
  try {
    await (await caches.open(SHELL_CACHE)).put(request, answer)
  } catch { /* no room: the page has its answer all the same */ }
}

let healed = false

/** Completes what a release installed over a bad link is missing; once in the worker's life. */
export async function heal(): Promise<void> {
  if (healed) return
  healed = true
  try {
    await addMissing()
    await dropOlderReleases()
  } catch {
    healed = false // the caches didn't open: the next answer tries again
  }
}
