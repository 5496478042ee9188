import { srv } from '../../core/net/origins'
import type { OnProgress } from '../../composer/upload/upload'

const AGAIN_MS = 900

/** Fetches a file, with one more try when the link fails. `url` is a path on the server or a whole address. */
export async function downloadWithProgress(url: string, onProgress?: OnProgress, signal?: AbortSignal): Promise<Blob> {
  try { return await download(url, onProgress, signal) } catch (failure) {
    if (signal?.aborted) throw failure
    await new Promise(resolve => { setTimeout(resolve, AGAIN_MS) })
    return download(url, onProgress, signal)
  }
}

async function download(url: string, onProgress?: OnProgress, signal?: AbortSignal): Promise<Blob> {
  const answer = await fetch(srv(url), signal && { signal })
  if (!answer.ok) throw new Error('دانلود ناموفق بود')
  const length = Number(answer.headers.get('Content-Length'))
  if (!answer.body || !length) return answer.blob()

  const pieces: BlobPart[] = []
  const reader = answer.body.getReader()
  let received = 0
  for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
    pieces.push(piece.value)
    received += piece.value.length
    onProgress?.(Math.min(100, received / length * 100))
  }
  return new Blob(pieces, { type: answer.headers.get('Content-Type') ?? '' })
}
