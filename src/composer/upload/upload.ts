// The way of a file's bytes to the server.
import { $ } from '../../core/dom'
import { authToken, srv } from '../../core/net/origins'
import { uploadChunked } from './upload-chunks'
import { cancelled, mayPassLater, reasonIn, UploadError } from './upload-failure'

/** The server's answer to a finished upload. */
export interface UploadedFile { file_path: string; file_name: string; file_size: number }
/** Gets percents. */
export type OnProgress = (percent: number) => void

/** A file up to this size goes in one request. */
const WHOLE_MAX = 8 * 1_048_576

const SAY = { failed: 'آپلود ناموفق بود', cut: 'پاسخ آپلود ناقص رسید — دوباره تلاش کن' }

/** Fails with an `UploadError`. `id` names the upload at the server: with the same one, a later try goes on where this one ends. */
export async function uploadWithProgress(
  file: Blob, onProgress?: OnProgress, signal?: AbortSignal, filename?: string, id?: string,
): Promise<UploadedFile> {
  const name = filename || (file instanceof File && file.name) || 'file'
  const report: OnProgress = percent => {
    showBar(percent)
    onProgress?.(percent)
  }
  if (signal?.aborted) throw cancelled()
  try {
    return await (file.size > WHOLE_MAX ? uploadChunked(file, name, { onProgress: report, signal, id }) : uploadWhole(file, name, report, signal))
  } finally { showBar(0) }
}

/** The thin line above the open chat's composer. */
function showBar(percent: number): void {
  const bar = $('#upBar')
  if (bar) bar.style.width = `${percent}%`
}

function uploadWhole(file: Blob, name: string, onProgress: OnProgress, signal?: AbortSignal): Promise<UploadedFile> {
  const form = new FormData()
  form.append('file', file, name)
  // `fetch` doesn't tell how much is up.
  const request = new XMLHttpRequest()
  request.open('POST', srv('/api/upload'))
  const token = authToken()
  if (token) request.setRequestHeader('Authorization', `Bearer ${token}`)
  return new Promise((resolve, reject) => {
    const stop = (): void => request.abort()
    signal?.addEventListener('abort', stop)
    request.upload.onprogress = ({ lengthComputable, loaded, total }) => { if (lengthComputable) onProgress(loaded / total * 100) }
    request.onload = () => {
      try { resolve(storedAs(request)) } catch (failure) { reject(failure as UploadError) }
    }
    request.onerror = () => reject(new UploadError(SAY.failed, true))
    request.onabort = () => reject(cancelled())
    request.onloadend = () => signal?.removeEventListener('abort', stop)
    request.send(form)
  })
}

function storedAs({ status, responseText }: XMLHttpRequest): UploadedFile {
  if (status !== 200) {
    const reason = reasonIn(responseText)
    throw new UploadError(reason ?? SAY.failed, !reason && mayPassLater(status))
  }
  try { return JSON.parse(responseText) as UploadedFile } catch { throw new UploadError(SAY.cut) }
}
