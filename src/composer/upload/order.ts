// What was sent first arrives first, in every chat and also after a restart.
import { kindOf } from './file-bubble'
import { savedJobs, type UploadJob } from './upload-jobs'
import { _uploads, FIRST_MS, type Upload } from './uploads'

/** Only while saved jobs may not be in the registry yet. */
const EARLY_MS = 30_000

let resumed = false
let saved: Promise<UploadJob[]> | undefined

/** From now on the registry knows of every file that is on its way. */
export function allResumed(): void {
  resumed = true
}

/** What an earlier page has left half-sent. */
async function notResumed(): Promise<UploadJob[]> {
  const isEarly = (): boolean => !resumed && performance.now() < EARLY_MS
  const jobs = isEarly() ? await (saved ??= savedJobs()) : []
  return isEarly() ? jobs.filter(({ refused, at }) => !refused && at < performance.timeOrigin) : []
}

/** A file's message leaves after those of all earlier files of its chat, however long they take: only one that is stuck is passed. */
export async function waitsForFiles({ chatId, at }: Upload): Promise<boolean> {
  const isFirst = (file: { chatId: number; at: number }): boolean => file.chatId === chatId && file.at < at
  return (await notResumed()).some(isFirst) || [..._uploads.values()].some(one => isFirst(one) && !one.stuck)
}

/** Saved recordings and photos: texts written after them wait. */
export async function upJobVoiceMeta(): Promise<{ chatId: number; at: number }[]> {
  return (await notResumed())
    .filter(({ extra, mime }) => FIRST_MS[extra.type ?? kindOf({ type: mime })])
    .map(({ chatId, at }) => ({ chatId, at }))
}
