// Sealed files, fetched and opened when somebody looks at them and kept for the next look.
import { app } from '../../core/app'
import { Explained } from '../../core/failures'
import { safeMedia } from '../../core/safe'
import { S } from '../../core/state'
import { dropUrl, urlOf } from '../../core/ui/file-address'
import { openFile } from './large-files'
import type { Message } from '../../conversation/types'

type OnProgress = (percent: number) => void

interface OpenedFile {
  /** The one opening that everybody who asks waits for. */
  p: Promise<string>
  /** The opened file's address. */
  url?: string
  blob?: Blob
  size: number
  /** The file was dropped, perhaps while it was still coming down. */
  dead?: boolean
}

/** Opened bytes kept for chats that are not on screen. */
const E2EE_MEDIA_BUDGET = 160 * 1_048_576
const NOT_OPENED = 'باز نشد — دوباره امتحان کن'

/** By message id, the least recently used first. */
export const _e2eeMedia = new Map<number, OpenedFile>()
/** The user's own sealed uploads by `cid`; the sender of files puts them here and takes them away. */
export const _sentLocal = new Map<string, File>()

/** The opened file's address when it is at hand; until then the message keeps the path of its sealed file. */
export function e2eeMediaCached(message: Message): string | null {
  if (!message._encFile) return null
  message._cipherFile ??= message.file_path
  const file = _e2eeMedia.get(message.id)
  if (!file?.url) {
    message._mediaUrl = null
    message.file_path = message._cipherFile
    return null
  }
  _e2eeMedia.delete(message.id)
  _e2eeMedia.set(message.id, file)
  return (message._mediaUrl = message.file_path = file.url)
}

/** Fetches and opens the file; one download serves everybody who asks for it. */
export async function e2eeMediaUrl(message: Message, onProgress?: OnProgress, signal?: AbortSignal): Promise<string> {
  if (!message._encFile) throw new Error('not encrypted')
  const ready = e2eeMediaCached(message)
  if (ready) return ready
  let file = _e2eeMedia.get(message.id)
  if (!file) {
    file = { size: 0 } as OpenedFile
    _e2eeMedia.set(message.id, file)
    file.p = fetchFile(file, message, onProgress, signal)
  }
  const url = await file.p.catch((failure: Error) => {
    // It ended with whoever had asked first; this one still waits.
    if (failure.name === 'AbortError' && !signal?.aborted) return e2eeMediaUrl(message, onProgress, signal)
    throw failure
  })
  if (!file.dead) message._mediaUrl = message.file_path = url
  return url
}

async function fetchFile(
  file: OpenedFile,
  message: Message,
  onProgress?: OnProgress,
  signal?: AbortSignal,
): Promise<string> {
  try {
    const { fk, fiv } = message._encFile!
    // The path was written by another person.
    const path = safeMedia(message._cipherFile)
    const sealed = path && (await app.downloadWithProgress(path, onProgress, signal))
    if (!sealed) throw new Explained(NOT_OPENED)
    const opened = await openFile({ bytes: sealed, fk, fiv }, e2eeMime(message))
    if (file.dead) throw new Explained(NOT_OPENED)
    file.blob = opened
    file.size = opened.size
    file.url = urlOf(file.blob)
    e2eeMediaTrim()
    return file.url
  } catch (failure) {
    // Whoever looks at the file next starts another download.
    if (_e2eeMedia.get(message.id) === file) _e2eeMedia.delete(message.id)
    throw failure
  }
}

/** The opened file itself, for saving. */
export async function e2eeMediaBlob(message: Message, onProgress?: OnProgress, signal?: AbortSignal): Promise<Blob> {
  await e2eeMediaUrl(message, onProgress, signal)
  const blob = _e2eeMedia.get(message.id)?.blob
  if (!blob) throw new Explained(NOT_OPENED)
  return blob
}

/** What this device has just sent opens from the file that it was sent from. */
export function e2eeMediaAdopt(message: Message): void {
  const blob = message.sender_id === S.me?.id && message.client_id && _sentLocal.get(message.client_id)
  if (!blob || _e2eeMedia.has(message.id)) return
  const url = urlOf(blob)
  _e2eeMedia.set(message.id, { url, blob, size: blob.size, p: Promise.resolve(url) })
}

/** A file plays only under its type, which only its own name tells. */
function e2eeMime(message: Message): string {
  const type = app.mimeFor(message.file_name ?? '') ?? ''
  if (type === 'application/octet-stream') return ''
  return message.type === 'voice' ? type.replace(/^video\//, 'audio/') : type
}

export function e2eeMediaForget(messageId: number): void {
  const file = _e2eeMedia.get(messageId)
  if (!file) return
  _e2eeMedia.delete(messageId)
  file.dead = true
  if (file.url) dropUrl(file.blob!)
}

/** Keeps within the budget. What the open chat shows stays: its bubbles point at these addresses. */
export function e2eeMediaTrim(): void {
  const onScreen = new Set(S.messages.map(message => message.id))
  const others = [..._e2eeMedia].filter(([id, file]) => file.url && !onScreen.has(id))
  let total = others.reduce((sum, [, file]) => sum + file.size, 0)
  for (const [id, file] of others) {
    if (total <= E2EE_MEDIA_BUDGET) return
    e2eeMediaForget(id)
    total -= file.size
  }
}

const MOST_PLAIN = 40
/** Unsealed media that this device sent or has opened: server path to local address. */
export const _plainMedia = new Map<string, string>()

export function plainMediaPut(path: string | null | undefined, file: Blob | string): void {
  if (!path) return
  const url = typeof file === 'string' ? file : URL.createObjectURL(file)
  const earlier = _plainMedia.get(path)
  if (earlier && earlier !== url) URL.revokeObjectURL(earlier)
  _plainMedia.delete(path)
  _plainMedia.set(path, url)
  if (_plainMedia.size <= MOST_PLAIN) return
  const [oldest, oldUrl] = _plainMedia.entries().next().value!
  _plainMedia.delete(oldest)
  URL.revokeObjectURL(oldUrl)
}
