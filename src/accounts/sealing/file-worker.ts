// Seals and opens large files beside the page, which would stand still meanwhile.
import { runFileTask, type FileTask } from './file-seal'

onmessage = async ({ data }: MessageEvent<FileTask>) => {
  try {
    postMessage({ done: await runFileTask(data) })
  } catch (failure) {
    postMessage({ failure: String(failure) })
  }
}

// It runs: from now on the page waits for as long as the file takes.
postMessage({})
