// A file under a key of its own. Only that key travels inside the sealed message; what is uploaded tells nothing.
import { fromBase64, randomBytes, toBase64, type Bytes } from '../../core/pure/bytes'
import { aesKey } from '../keys/aes'

export async function encryptFileBytes(file: ArrayBuffer | Bytes): Promise<{ cipher: Bytes; fk: string; fiv: string }> {
  const fileKey = randomBytes(32)
  const iv = randomBytes(12)
  const cipher = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, await aesKey(fileKey), file)
  return { cipher: new Uint8Array(cipher), fk: toBase64(fileKey), fiv: toBase64(iv) }
}

export async function decryptFileBytes(cipher: ArrayBuffer | Bytes, fk: string, fiv: string): Promise<Bytes> {
  return new Uint8Array(await crypto.subtle.decrypt({ name: 'AES-GCM', iv: fromBase64(fiv) }, await aesKey(fromBase64(fk)), cipher))
}

export interface SealedFile { bytes: Blob; fk: string; fiv: string }
/** Seals `file`, or opens `sealed`. */
export type FileTask = { file: Blob } | { sealed: SealedFile; type: string }

/** A blob's bytes lie outside the page's memory: only while this runs are they inside. */
export async function runFileTask(task: FileTask): Promise<SealedFile | Blob> {
  if ('file' in task) {
    const { cipher, fk, fiv } = await encryptFileBytes(await task.file.arrayBuffer())
    return { bytes: new Blob([cipher]), fk, fiv }
  }
  const { bytes, fk, fiv } = task.sealed
  return new Blob([await decryptFileBytes(await bytes.arrayBuffer(), fk, fiv)], { type: task.type })
}
