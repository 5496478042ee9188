import { ownScript } from '../../core/markup'
import type { Bytes } from '../../core/pure/bytes'
import { runFileTask, type FileTask, type SealedFile, type SealedUpload } from './file-seal'
// eslint-disable-next-line import/default -- the build puts the file's address there
import fileWorker from './file-worker?worker&url'

/** A smaller file is done before a worker has started. */
const SMALL = 512 * 1024
/** A line can swallow the worker's script. */
const START_MS = 10_000

export async function sealFile(file: Blob, secret: Bytes): Promise<SealedUpload> {
  return (await run({ file, secret }, file.size)) as SealedUpload
}

export async function openFile(sealed: SealedFile, type: string): Promise<Blob> {
  return (await run({ sealed, type }, sealed.bytes.size)) as Blob
}

async function run(task: FileTask, size: number): Promise<SealedUpload | Blob> {
  const answer = size > SMALL && 'Worker' in globalThis ? await askWorker(task) : null
  if (answer?.failure) throw new Error(answer.failure)
  return answer?.done ?? runFileTask(task)
}

/** Empty once the worker runs. */
interface Answer {
  done?: SealedUpload | Blob
  failure?: string
}

/** Null when it doesn't start: then the page does the work itself. */
async function askWorker(task: FileTask): Promise<Answer | null> {
  let worker: Worker
  try {
    worker = new Worker(ownScript(fileWorker), { type: 'module' })
  } catch {
    return null /* refused here, as some web views do */
  }
  try {
    return await new Promise(resolve => {
      const patience = setTimeout(resolve, START_MS, null)
      worker.onmessage = ({ data }: MessageEvent<Answer>) => {
        clearTimeout(patience)
        if (data.done || data.failure) resolve(data)
      }
      worker.onerror = () => resolve(null)
      worker.postMessage(task)
    })
  } finally {
    // Its memory goes with it.
    worker.terminate()
  }
}
