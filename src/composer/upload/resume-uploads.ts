// Sends on what a killed app has left half-sent.
import { app } from '../../core/app'
import { S, signedIn } from '../../core/state'
import { resumeFile } from './file-send'
import { lockJob, readJob, savedJobs, upJobDel, type UploadJob } from './upload-jobs'
import { _uploads } from './uploads'

const EXPIRES_MS = 3 * 86_400_000
const DRAWN_MS = 300

let pass: 'not yet' | 'running' | 'done' = 'not yet'

/** Once in a page's life, when the chat list has been asked for. */
export async function resumeUploadJobs(): Promise<void> {
  if (pass !== 'not yet' || !signedIn()) return
  pass = 'running'
  const saved = await savedJobs()
  for (const { tempId } of saved) if (!_uploads.has(tempId)) await resume(tempId)
  pass = 'done'
  if (saved.length && S.activeChat) setTimeout(() => void app.renderPendingBubbles(), DRAWN_MS)
}

async function resume(tempId: number): Promise<void> {
  // Two tabs that start together find the same jobs; each is sent by the one that gets hold of it.
  const unlock = await lockJob(tempId)
  if (!unlock) return
  // Read again: the tab that had it before may just have finished it.
  const job = await readJob(tempId)
  const chat = S.chats.find(({ id }) => id === job?.chatId)
  if (job && chat && !isOver(job) && await resumeFile(fileOf(job), chat, job, unlock)) return
  // A list from this device, or none at all, doesn't tell that the chat is gone.
  if (job && (isOver(job) || !chat && S.chatsAt === 0)) await upJobDel(tempId)
  unlock()
}

function isOver({ at, file }: UploadJob): boolean { return !file || !(Date.now() - at < EXPIRES_MS) }

function fileOf({ file, name, mime }: UploadJob): File {
  return file instanceof File ? file : new File([file], name || 'file', { type: mime || file.type })
}

/** The outbox asks only while jobs may not be in the registry yet. */
const EARLY_MS = 30_000

let voices: Promise<{ chatId: number; at: number }[]> | undefined

/** Saved voice and video notes that aren't up yet: texts written after them wait. */
export async function upJobVoiceMeta(): Promise<{ chatId: number; at: number }[]> {
  if (pass === 'done' || performance.now() > EARLY_MS) return []
  const found = await (voices ??= savedVoices())
  // Read from the variable anew: the pass may have ended meanwhile.
  return (pass as string) === 'done' ? [] : found
}

async function savedVoices(): Promise<{ chatId: number; at: number }[]> {
  return (await savedJobs()).filter(({ sent, extra }) => !sent && (extra.type === 'voice' || extra.type === 'videonote')).map(({ chatId, at }) => ({ chatId, at }))
}
