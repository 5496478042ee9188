// Turns a file into a message: its bubble stands at once, its bytes go up, and it survives a broken link and a killed app.
import type { SendOutcome, SendPayload } from '../../accounts/types'
import type { Chat } from '../../chats/types'
import { app } from '../../core/app'
import { faNum } from '../../core/format'
import { S } from '../../core/state'
import { isPersian } from '../../core/text'
import { dropUrl } from '../../core/ui/file-address'
import { toast } from '../../core/ui/toast'
import { bubbleOf, kindOf, newJob, previewInTurn, showAtEnd, type SendOptions } from './file-bubble'
import { checkReadable, openPayload, sealedPayload, type SealedFile } from './file-payload'
import { videoDurOf } from '../attach/media-facts'
import { TEXT_ONLY } from '../media-gates'
import { tellWhileBusy } from '../typing'
import { sealTurn } from '../send'
import { newUploadId } from './upload-chunks'
import { UploadError } from './upload-failure'
import { fileRefusal } from './upload-limit'
import { lockJob, upJobDel, upJobSave, type FileExtra, type UploadJob } from './upload-jobs'
import { _uploads, restoreUploads, showProgress, turnUpload, type Upload } from './uploads'

const AGAIN = ' — برای تلاش دوباره بزنید ↻'
const SAY = {
  left: 'ارسال نشد — گفتگو عوض شد',
  cancelled: 'آپلود لغو شد',
  failed: `آپلود ناموفق بود${AGAIN}`,
  refused: (reason: string) => `ارسال نشد: ${reason}${AGAIN}`,
  noAnswer: `ارسال نشد — جوابی از سرور نیامد؛ برای تلاش دوباره بزنید ↻`,
  slowmode: (seconds: number) => `حالت آهسته — ${faNum(seconds)} ثانیهٔ دیگر خودکار فرستاده می‌شود`,
  rate: (seconds: number) => `پیام‌ها زیاد شد — ${faNum(seconds)} ثانیهٔ دیگر خودکار فرستاده می‌شود`,
  elsewhere: (title?: string) => `ارسالِ فایل${title ? ` به «${title}»` : ''} ناموفق بود — در همان گفتگو برای تلاش دوباره بزن ↻`,
}
/** After this the server surely takes it. */
const SPARE_MS = 300
/** The stored message has taken over the bubble's picture by then. */
const PICTURE_MS = 8000, ADOPTED_MS = 60_000

interface Send {
  chat: Chat
  file: File
  job: UploadJob
  upload: Upload
  /** The job is on the device, and no other tab touches it until this is called. */
  kept: Promise<() => void>
  sealed?: SealedFile
  running?: boolean
}

/** Settles when the file was sent, has failed for now or was taken back. */
export async function sendFile(file: File, extra: FileExtra = {}, chat: Chat | null = S.activeChat, options: SendOptions = {}): Promise<void> {
  const send = chat && await accept(file, extra, chat, options)
  if (send) await start(send)
}

/** A saved send goes on. False when it can't, now or ever; `unlock` lets go of what keeps other tabs away from it. */
export async function resumeFile(file: File, chat: Chat, job: UploadJob, unlock: () => void): Promise<boolean> {
  const send = await accept(file, job.extra, chat, {}, { job, unlock })
  if (!send) return false
  // What was refused waits for the user.
  if (job.refused) turnUpload(send.upload, { failed: job.refused, cancel: null })
  else void start(send)
  return true
}

/** Draws the bubble, or says why there is none. From here on the file is in the registry. */
async function accept(
  file: File, extra: FileExtra, chat: Chat, options: SendOptions, saved?: { job: UploadJob; unlock: () => void },
): Promise<Send | null> {
  const elsewhere = (): boolean => S.activeChat?.id !== chat.id
  const refusal = !saved && !options.recorded && elsewhere() ? SAY.left : fileRefusal(file) ?? (app.isSecretChat(chat) ? TEXT_ONLY : null)
  if (refusal) {
    toast(refusal)
    return null
  }
  const type = extra.type ?? kindOf(file)
  // Whoever leaves the chat meanwhile has sent it all the same, and with it an album's words.
  const preview = await previewInTurn(type === 'image' ? file : null)
  const job = saved?.job ?? newJob(file, extra, chat, options)
  const msg = bubbleOf(job, file, type, preview)
  const upload: Upload = {
    chatId: chat.id, msg, at: job.at, kind: type, pct: 0, failed: '', netFail: false, sending: false, turnedAt: 0, cancel: null,
    retry: () => void start(send), remove: () => remove(send),
    // An attempt that still waits for the answer ends by itself.
    arrived: () => { if (!send.running) settle(send) },
  }
  const send: Send = { chat, file, job, upload, kept: saved ? Promise.resolve(saved.unlock) : keep(job) }
  _uploads.set(job.tempId, upload)
  if (saved || elsewhere()) restoreUploads()
  else showAtEnd(msg)
  return send
}

async function keep(job: UploadJob): Promise<() => void> {
  const unlock = await lockJob(job.tempId)
  await upJobSave(job)
  return unlock ?? (() => { /* nothing keeps the others away */ })
}

/** Taken back, removed or sent: whatever still runs for it has lost its sense. */
const isOver = ({ job, upload }: Send): boolean => _uploads.get(job.tempId) !== upload

/** One attempt. Those of an album's files wait for each other. */
async function start(send: Send): Promise<void> {
  const { job, upload } = send
  if (isOver(send) || send.running) return
  send.running = true
  tellWhileBusy()
  const stop = new AbortController()
  turnUpload(upload, { failed: '', netFail: false, pct: 0, cancel: () => { takeBack(send); stop.abort() } })
  const run = (): Promise<void> => attempt(send, stop.signal).finally(() => { send.running = false })
  await (job.album ? sealTurn(job.album, run) : run())
}

const SENDING: Partial<Upload> = { pct: 100, sending: true, cancel: null }

async function attempt(send: Send, signal: AbortSignal): Promise<void> {
  const { job, upload } = send
  try {
    await send.kept
    if (isOver(send)) return
    if (job.refused) {
      delete job.refused
      await upJobSave(job)
    }
    if (!job.sent) {
      const payload = await bringUp(send, signal)
      if (isOver(send)) return
      job.sent = payload
      turnUpload(upload, SENDING)
      // First kept, then sent: from now on every attempt sends this one message.
      await upJobSave(job)
    } else turnUpload(upload, SENDING)
    await deliver(send, job.sent)
  } catch (failure) {
    if (!isOver(send)) failed(send, failure)
  }
}

class NoKeys extends Error {}

async function bringUp(send: Send, signal: AbortSignal): Promise<SendPayload> {
  const { chat, file, job: { extra }, upload } = send, { msg } = upload
  await checkReadable(file)
  if (msg.type === 'video' && extra.duration === undefined) extra.duration = await videoDurOf(msg.file_path!) || undefined
  const outgoing = { file, msg, extra, signal, onProgress: (pct: number) => {
    upload.pct = pct
    showProgress(upload)
  } }
  if (!app.E2EE_REQUIRED(chat)) return openPayload(outgoing)
  const readers = await app.e2eeChatRecipients(chat)
  if (!readers) throw new NoKeys()
  send.sealed ??= { ...await app.sealFile(file), uploadId: newUploadId() }
  const payload = await sealedPayload(outgoing, send.sealed, readers)
  delete send.sealed
  return payload
}

async function deliver(send: Send, payload: SendPayload): Promise<void> {
  const { cid } = payload
  send.upload.msg.upCid = cid
  // The stored message opens from the file that lies here.
  if (payload.enc) app._sentLocal.set(cid, send.file)
  const outcome = await app.emitSend(payload)
  if (!outcome.ok) return notTaken(send, outcome)
  settle(send)
  const { message } = outcome.res
  // Without it the server's echo was quicker, and has taken the bubble's place.
  if (!message) return
  await app.e2eeDecryptMessages([message])
  app.arrived(message, cid)
}

function notTaken(send: Send, outcome: Exclude<SendOutcome, { ok: true }>): void {
  if (!outcome.retry) return stopped(send, SAY.refused(outcome.error), 'refused')
  const { after, code } = outcome
  if (!after) return stopped(send, SAY.noAnswer, 'link')
  stopped(send, code === 'slowmode' ? SAY.slowmode(after) : SAY.rate(after), 'wait')
  setTimeout(() => { if (send.upload.failed) void start(send) }, after * 1000 + SPARE_MS)
}

function failed(send: Send, failure: unknown): void {
  const { chat } = send
  if (failure instanceof NoKeys) return stopped(send, app.noKeysText(chat), app.peerHasNoKey(chat) ? 'refused' : 'link')
  const refusal = failure instanceof UploadError && !failure.net && isPersian(failure.message)
  if (!(failure instanceof UploadError)) console.error('[upload]', failure)
  stopped(send, refusal ? failure.message + AGAIN : SAY.failed, refusal ? 'refused' : 'link')
}

/** What it waits for: the link, the server's own time, or the user. */
type WaitsFor = 'link' | 'wait' | 'refused'

function stopped(send: Send, why: string, waits: WaitsFor): void {
  const { chat, job, upload } = send
  turnUpload(upload, { failed: why, netFail: waits === 'link', sending: false, cancel: null })
  toast(document.getElementById(`msg-${job.tempId}`) ? why : SAY.elsewhere(S.chats.find(({ id }) => id === chat.id)?.title))
  if (waits !== 'refused') return
  job.refused = why
  void sendCaption(send).then(() => upJobSave(job))
  if (/حجمِ این ماه|سهمیهٔ ارسال/.test(why.replaceAll('\u200C', ''))) app.proLimitNudge?.('media')
}

/** An album's words go once its last file has gone, or can't go by itself. */
async function sendCaption({ chat, job }: Send): Promise<void> {
  const { caption } = job
  delete job.caption
  if (caption) await app.e2eeSendTyped(chat, 'text', caption.text, { cid: caption.cid })
}

function takeBack(send: Send): void {
  remove(send)
  toast(SAY.cancelled)
}

function remove(send: Send): void {
  settle(send)
  app.removeMsgNode(send.job.tempId)
}

/** Nothing is left to do for this file. */
function settle(send: Send): void {
  const { file, job, upload } = send
  _uploads.delete(job.tempId)
  if (upload.msg.file_path) setTimeout(dropUrl, PICTURE_MS, file)
  setTimeout(() => { if (job.sent) app._sentLocal.delete(job.sent.cid) }, ADOPTED_MS)
  void send.kept.then(async unlock => {
    await sendCaption(send)
    await upJobDel(job.tempId)
    unlock()
  })
}
