// How the built page loads its late rooms. A browser never asks again for a script whose import has failed or hangs, so none is imported before its bytes are here.
import { heldPaths, shellCaches } from '../pure/held-files'
import { fetchWhole, MissingFile } from '../pure/whole-file'

/** The background worker hands these out without a look at the line. */
const held = navigator.serviceWorker?.controller
  ? shellCaches()
      .then(heldPaths)
      .catch(() => new Set<string>())
  : Promise.resolve(new Set<string>())

const files = new Map<string, Promise<unknown>>()
const styles = new Map<string, Promise<unknown>>()

/** Whoever comes later waits for the same; what has failed begins anew. */
function oneEach(all: Map<string, Promise<unknown>>, path: string, begin: () => Promise<unknown>): Promise<unknown> {
  const known = all.get(path)
  if (known) return known
  const begun = begin()
  all.set(path, begun)
  begun.catch(() => all.delete(path))
  return begun
}

async function bring(path: string): Promise<void> {
  // The import finds it in the browser's own memory.
  if (!(await held).has(path)) await fetchWhole(path)
}

async function addStyle(path: string): Promise<unknown> {
  // The page brings its first styles itself; linked once more they would overrule those of the rooms.
  if (document.querySelector(`link[rel="stylesheet"][href="${path}"]`)) return undefined
  const link = Object.assign(document.createElement('link'), { rel: 'stylesheet', crossOrigin: '', href: path })
  document.head.append(link)
  return new Promise((resolve, reject) => {
    link.onload = resolve
    link.onerror = () => {
      link.remove()
      reject(new MissingFile(path, 'the style failed'))
    }
  })
}

/** The bundler names all that a room needs, its own script first. */
export async function openRoom<Room>(open: () => Promise<Room>, needed: readonly string[] = []): Promise<Room> {
  const paths = needed.map(file => `/${file}`)
  try {
    await Promise.all(paths.map(path => oneEach(files, path, () => bring(path))))
    // All at once, so that they keep their order.
    await Promise.all(
      paths.filter(path => path.endsWith('.css')).map(path => oneEach(styles, path, () => addStyle(path))),
    )
    return await open().catch((reason: unknown) => {
      // Only its words tell a browser that won't ask for the script again from code that fails.
      throw /import/i.test(String(reason)) ? new MissingFile(paths[0]!, reason) : reason
    })
  } catch (reason) {
    dispatchEvent(new Event('vite:preloadError'))
    throw reason
  }
}
