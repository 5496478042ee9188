// A file under a key of its own. Only that key travels inside the sealed message; what is uploaded tells nothing.
import { fromBase64, randomBytes, toBase64, toLetters, type Bytes } from '../../core/pure/bytes'
import { aesKey } from '../keys/aes'

const KEY = 32
const IV = 12
const UPLOAD_ID = 16

export async function encryptFileBytes(
  file: ArrayBuffer | Bytes,
  keys = randomBytes(KEY + IV),
): Promise<{ cipher: Bytes; fk: string; fiv: string }> {
  const fileKey = keys.subarray(0, KEY)
  const iv = keys.subarray(KEY, KEY + IV)
  const cipher = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, await aesKey(fileKey), file)
  return { cipher: new Uint8Array(cipher), fk: toBase64(fileKey), fiv: toBase64(iv) }
}

export async function decryptFileBytes(cipher: ArrayBuffer | Bytes, fk: string, fiv: string): Promise<Bytes> {
  return new Uint8Array(
    await crypto.subtle.decrypt({ name: 'AES-GCM', iv: fromBase64(fiv) }, await aesKey(fromBase64(fk)), cipher),
  )
}

/**
 * Whoever seals the same bytes with the same secret again, after a restart for one, gets the same file, and its upload goes on.
 * One other bit, and the key and the IV are others: never do they serve two files.
 */
async function grownFrom(file: ArrayBuffer, secret: Bytes): Promise<Bytes> {
  const info = await crypto.subtle.digest('SHA-256', file)
  const root = await crypto.subtle.importKey('raw', secret, 'HKDF', false, ['deriveBits'])
  return new Uint8Array(
    await crypto.subtle.deriveBits(
      { name: 'HKDF', hash: 'SHA-256', salt: new Uint8Array(), info },
      root,
      (KEY + IV + UPLOAD_ID) * 8,
    ),
  )
}

export interface SealedFile {
  bytes: Blob
  fk: string
  fiv: string
}
/** A sealed file and the name under which its pieces gather at the server. */
export interface SealedUpload extends SealedFile {
  uploadId: string
}
/** Seals `file`, or opens `sealed`. */
export type FileTask = { file: Blob; secret: Bytes } | { sealed: SealedFile; type: string }

/** A blob's bytes lie outside the page's memory: only while this runs are they inside. */
export async function runFileTask(task: FileTask): Promise<SealedUpload | Blob> {
  if ('file' in task) {
    const file = await task.file.arrayBuffer()
    const keys = await grownFrom(file, task.secret)
    const { cipher, fk, fiv } = await encryptFileBytes(file, keys)
    return { bytes: new Blob([cipher]), fk, fiv, uploadId: toLetters(keys.subarray(KEY + IV)) }
  }
  const { bytes, fk, fiv } = task.sealed
  return new Blob([await decryptFileBytes(await bytes.arrayBuffer(), fk, fiv)], { type: task.type })
}
