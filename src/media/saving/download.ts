// Fetches files. However slow the link is, they may take their time; once nothing comes any more it is broken.
import { Explained } from '../../core/failures'
import { srv } from '../../core/net/origins'
import type { OnProgress } from '../../composer/upload/upload'

const AGAIN_MS = 900, SILENCE_MS = 20_000
const SAY = { refused: 'دانلود ناموفق بود', broken: 'اتصال قطع شد — دوباره امتحان کن' }

/** Fetches a file, with one more try when the link fails. `url` is a path on the server or a whole address. */
export async function downloadWithProgress(url: string, onProgress?: OnProgress, signal?: AbortSignal): Promise<Blob> {
  try { return await download(url, onProgress, signal) } catch (failure) {
    if (signal?.aborted) throw failure
    await new Promise(resolve => { setTimeout(resolve, AGAIN_MS) })
    return download(url, onProgress, signal)
  }
}

async function download(url: string, onProgress?: OnProgress, signal?: AbortSignal): Promise<Blob> {
  const request = new AbortController()
  const stop = (): void => request.abort()
  let silence: ReturnType<typeof setTimeout> | undefined
  const moved = (): void => {
    clearTimeout(silence)
    silence = setTimeout(stop, SILENCE_MS)
  }
  if (signal?.aborted) stop()
  signal?.addEventListener('abort', stop)
  moved()
  try {
    const answer = await fetch(srv(url), { signal: request.signal })
    if (!answer.ok) throw new Explained(SAY.refused)
    const length = Number(answer.headers.get('Content-Length'))
    const pieces: BlobPart[] = [], reader = answer.body!.getReader()
    let received = 0
    for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
      moved()
      pieces.push(piece.value)
      received += piece.value.length
      if (length) onProgress?.(Math.min(100, received / length * 100))
    }
    return new Blob(pieces, { type: answer.headers.get('Content-Type') ?? '' })
  } catch (failure) {
    throw signal?.aborted || failure instanceof Explained ? failure : new Explained(SAY.broken)
  } finally {
    clearTimeout(silence)
    signal?.removeEventListener('abort', stop)
  }
}
