import { app } from '../../core/app'
import { downloadWithProgress } from './download'
import type { OnProgress } from '../../composer/upload/upload'

/** By path: one download serves everybody who asks for the file. */
const coming = new Map<string, Promise<void>>()

/** Fetches a file that isn't sealed, and gives its address in this page. */
export async function plainUrl(path: string, onProgress?: OnProgress, signal?: AbortSignal): Promise<string> {
  if (!app._plainMedia.has(path)) {
    const download =
      coming.get(path) ??
      downloadWithProgress(path, onProgress, signal)
        .then(file => app.plainMediaPut(path, file))
        .finally(() => coming.delete(path))
    coming.set(path, download)
    try {
      await download
    } catch (failure) {
      // It ended with whoever had asked first; this one still waits.
      if ((failure as Error).name === 'AbortError' && !signal?.aborted) return plainUrl(path, onProgress, signal)
      throw failure
    }
  }
  return app._plainMedia.get(path)!
}
