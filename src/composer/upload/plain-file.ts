// What may leave of a file that somebody has picked or recorded.
import { TELLS_MORE, withoutTraces } from '../../core/pure/without-traces'
import { uploadWithProgress, type OnProgress, type UploadedFile } from './upload'
import { UploadError } from './upload-failure'

/** A picture or film that can't be shown here goes as a document, also when nobody knows what it tells. */
export async function plainFile(file: File, isDocument = false): Promise<File> {
  const plain = (await withoutTraces(file)) ?? (isDocument && file)
  if (!plain) throw new UploadError(TELLS_MORE)
  return plain
}

/** The way up for what doesn't go into a chat. */
export async function uploadPicked(file: File, onProgress?: OnProgress): Promise<UploadedFile> {
  return uploadWithProgress(await plainFile(file), onProgress)
}
