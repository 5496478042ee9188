// The way of a file's bytes to the server.
import { $ } from '../../core/dom'
import { authToken } from '../../core/net/origins'
import { post, type Answer } from './post'
import { newUploadId, uploadChunked } from './upload-chunks'
import { cancelled, mayPassLater, reasonIn, UploadError } from './upload-failure'

/** The server's answer to a finished upload. */
export interface UploadedFile {
  file_path: string
  file_name: string
  file_size: number
}
/** Gets percents. */
export type OnProgress = (percent: number) => void

/** A file up to this size goes in one request. */
const WHOLE_MAX = 8 * 1_048_576

const SAY = { failed: 'آپلود ناموفق بود', cut: 'پاسخ آپلود ناقص رسید — دوباره تلاش کن' }

/** Fails with an `UploadError`. `id` names the upload at the server: with the same one, a later try goes on where this one ends. */
export async function uploadWithProgress(
  file: Blob,
  onProgress?: OnProgress,
  signal?: AbortSignal,
  filename?: string,
  id?: string,
): Promise<UploadedFile> {
  const name = filename || (file instanceof File && file.name) || 'file'
  const report: OnProgress = percent => {
    showBar(percent)
    onProgress?.(percent)
  }
  if (signal?.aborted) throw cancelled()
  try {
    return await (file.size > WHOLE_MAX
      ? uploadChunked(file, name, { onProgress: report, signal, id })
      : uploadWhole(file, name, report, signal, id))
  } finally {
    showBar(0)
  }
}

/** The thin line above the open chat's composer. */
function showBar(percent: number): void {
  const bar = $('#upBar')
  if (bar) bar.style.width = `${percent}%`
}

async function uploadWhole(
  file: Blob,
  name: string,
  onProgress: OnProgress,
  signal?: AbortSignal,
  id = newUploadId(),
): Promise<UploadedFile> {
  const form = new FormData()
  form.append('file', file, name)
  const token = authToken()
  // Sent again after a lost answer it is the same upload, and counts once.
  const send = (): Promise<Answer | null> =>
    post(`/api/upload?id=${id}`, form, file.size, {
      onProgress,
      signal,
      ...(token && { headers: new Headers({ Authorization: `Bearer ${token}` }) }),
    })
  // Often only the one connection has died; whatever waits for this file keeps its place.
  const answer = (await send()) ?? (await send())
  if (!answer) throw new UploadError(SAY.failed, true)
  return storedAs(answer)
}

function storedAs({ status, text }: Answer): UploadedFile {
  if (status !== 200) {
    const reason = reasonIn(text)
    // Whether it may be tried again depends on the status alone: maintenance has words for people too, and passes.
    throw new UploadError(reason ?? SAY.failed, mayPassLater(status))
  }
  try {
    return JSON.parse(text) as UploadedFile
  } catch {
    throw new UploadError(SAY.cut)
  }
}
