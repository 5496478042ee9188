// The app's own files come whole or not at all: half a script would be kept, and break the app for good.
import { isPage, LAST_LINE } from './foreign-page'

const BUILT = /\/assets\/[^?]+\.(js|css)\b/

/** After so long without a byte a line counts as dead, and the file is asked for again on a new one. */
const SILENT_MS = 10_000
/** Some lines answer later than that each time, so the second try waits for them. */
const LATE_MS = 35_000

let movedAt = 0
/** When something last came of any file. On a thin line they wait for each other. */
export const filesMovedAt = (): number => movedAt

/** A file of the app's own didn't come. That says nothing against this browser, or the app's code. */
export class MissingFile extends Error {
  constructor(
    readonly address: string,
    reason: unknown,
  ) {
    super(`${address} didn't come: ${String(reason)}`)
  }
}

/** Fails when two tries have brought nothing of use, or when its signal ends it. */
export async function fetchWhole(address: string, how: RequestInit = {}): Promise<Response> {
  try {
    // The browser may have kept what the first try brought.
    return await fetchOnce(address, how, SILENT_MS).catch(() =>
      fetchOnce(address, { ...how, cache: 'reload' }, LATE_MS),
    )
  } catch (reason) {
    throw new MissingFile(address, reason)
  }
}

async function fetchOnce(address: string, how: RequestInit, patience: number): Promise<Response> {
  if (how.signal?.aborted) throw new Error('Nobody waits for it any more')
  const request = new AbortController()
  const end = (): void => request.abort()
  how.signal?.addEventListener('abort', end)
  const watch = setInterval(() => {
    if (performance.now() - movedAt >= patience) end()
  }, 1000)
  movedAt = performance.now()
  try {
    const answer = await fetch(address, { ...how, signal: request.signal })
    if (await cameWhole(address, answer.clone())) return answer
    throw new Error(`${answer.status}, but not the file`)
  } finally {
    clearInterval(watch)
    how.signal?.removeEventListener('abort', end)
  }
}

/** Reads an answer to its end, and tells whether it is the file that was asked for. */
export async function cameWhole(address: string, answer: Response): Promise<boolean> {
  const reader = answer.body!.getReader()
  const letters = new TextDecoder()
  let end = ''
  for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
    movedAt = performance.now()
    end = (end + letters.decode(piece.value, { stream: true })).slice(-LAST_LINE.length)
  }
  return answer.status === 200 && (address === '/' || !isPage(answer)) && (end === LAST_LINE || !BUILT.test(address))
}
