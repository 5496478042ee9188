// Files on their way, kept on this device until the server has them: a killed app sends them on at its next start.
import type { SendPayload } from '../../accounts/types'
import type { Message, MessageType } from '../../conversation/types'
import { snapGet, snapPut } from '../../core/net/copies'
import { ck, offDel, offKeys } from '../../core/net/offline'

/** What a sender says about a file. */
export interface FileExtra {
  /** Told from the file when it isn't given. */
  type?: MessageType
  /** The caption. */
  text?: string
  /** Seconds. */
  duration?: number
  waveform?: string
  /** One-time media: -1 to view once, else seconds of viewing. */
  view_ttl?: number
}

export interface UploadJob {
  /** The bubble's id, below 0. */
  tempId: number
  chatId: number
  file: Blob
  name: string
  mime: string
  /** When it was first sent, in milliseconds. */
  at: number
  extra: FileExtra
  replyTo: number | null
  /** Of the answered message; never its words. */
  rq: Pick<Message, 'sender_name' | 'type'> | null
  /** Once the file is up: exactly what every attempt sends. */
  sent?: SendPayload
  /** The refusal that waits for the user. */
  refused?: string
  /** Files sent together go up one after another. */
  album?: number
  /** The words that follow an album's last file, as a message of their own. */
  caption?: { text: string; cid: string }
}

const PATH = 'upjob/'

export function upJobSave(job: UploadJob): Promise<void> { return snapPut(PATH + job.tempId, job) }
export function upJobDel(tempId: number): Promise<void> { return offDel('kv', ck(PATH + tempId)) }
export async function readJob(tempId: number): Promise<UploadJob | undefined> { return (await snapGet<UploadJob>(PATH + tempId))?.v }

/** The account's saved jobs in the order in which they were sent. */
export async function savedJobs(): Promise<UploadJob[]> {
  const before = ck(PATH)
  const ids = (await offKeys('kv') ?? []).flatMap(key => typeof key === 'string' && key.startsWith(before) ? Number(key.slice(before.length)) : [])
  const jobs = await Promise.all(ids.map(readJob))
  return jobs.filter(job => job !== undefined).sort((a, b) => a.at - b.at)
}

/** Takes a job for this tab. Gives what lets go of it, or null when another tab has it. */
export function lockJob(tempId: number): Promise<(() => void) | null> {
  const free = (): void => { /* nothing to let go */ }
  const locks = navigator.locks as LockManager | undefined
  if (!locks) return Promise.resolve(free)
  return new Promise(resolve => {
    locks.request(`vesk-upjob:${tempId}`, { ifAvailable: true }, lock => lock ? new Promise<void>(release => resolve(release)) : resolve(null))
      .catch(() => resolve(free))
  })
}
