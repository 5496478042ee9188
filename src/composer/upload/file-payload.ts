// Brings a file up and builds the message that carries it. Where the chat is sealed, the server gets neither bytes nor name nor caption.
import type { SendPayload } from '../../accounts/types'
import type { Message } from '../../conversation/types'
import { app } from '../../core/app'
import { dropUrl, urlOf } from '../../core/ui/file-address'
import { mediaDimsOf } from '../attach/media-facts'
import { uploadWithProgress, type OnProgress } from './upload'
import { UploadError } from './upload-failure'
import type { FileExtra } from './upload-jobs'

export type SealedFile = Awaited<ReturnType<typeof app.sealFile>>

export interface Outgoing {
  /** What goes up: of a photo, a size that a phone's link can carry. */
  file: File
  msg: Message
  extra: FileExtra
  cid: string
  onProgress: OnProgress
  signal: AbortSignal
}

type Recipients = NonNullable<Awaited<ReturnType<typeof app.e2eeChatRecipients>>>

/** Fails here, with its own words, when the file has gone from the device or may not be read any more. */
export async function checkReadable(file: File): Promise<void> {
  try {
    await file.slice(0, 1).arrayBuffer()
  } catch {
    throw new UploadError('این فایل روی دستگاه خوانده نمی‌شود')
  }
}

export async function sealedPayload(
  { file, msg, extra, cid, onProgress, signal }: Outgoing,
  sealed: SealedFile,
  readersNow: () => Promise<Recipients>,
): Promise<SendPayload> {
  const size =
    msg.type === 'image' || msg.type === 'video'
      ? mediaDimsOf(urlOf(file), msg.type).finally(() => dropUrl(file))
      : null
  const { file_path } = await uploadWithProgress(sealed.bytes, onProgress, signal, 'enc.bin', sealed.uploadId)
  if (!extra.view_ttl) void app.keepSent(file_path, sealed.bytes)
  const [w, h] = (await size) ?? []
  const { body, keys } = await app.E2EE.encryptFor(
    describe(
      { fk: sealed.fk, fiv: sealed.fiv, cap: extra.text ?? '', name: file.name },
      {
        ...(w && h && { w, h }),
        ...app.wfField(extra.waveform),
        ...app.thField(msg.thumb),
      },
    ),
    await readersNow(),
  )
  return {
    chat_id: msg.chat_id,
    type: msg.type,
    enc: 1,
    body,
    keys,
    file_path,
    file_name: 'file',
    file_size: file.size,
    duration: extra.duration ?? null,
    reply_to: msg.reply_to ?? null,
    temp_id: msg.id,
    ...(extra.view_ttl && { view_ttl: extra.view_ttl }),
    cid,
  }
}

/** The words were measured before the file went up; beside a very long caption there is no room for the preview. */
function describe(needed: object, welcome: object): string {
  const all = JSON.stringify({ ...needed, ...welcome })
  return app.sealedLen(all) > app.E2EE_BODY_MAX ? JSON.stringify(needed) : all
}

export async function openPayload({ file, msg, extra, cid, onProgress, signal }: Outgoing): Promise<SendPayload> {
  const stored = await uploadWithProgress(file, onProgress, signal, file.name, cid)
  // The stored message shows what lies here already, after a restart too.
  if (msg.file_path) {
    app.plainMediaPut(stored.file_path, file)
    void app.keepSent(stored.file_path, file)
  }
  return {
    chat_id: msg.chat_id,
    type: msg.type,
    ...stored,
    thumb: msg.thumb ?? null,
    reply_to: msg.reply_to ?? null,
    temp_id: msg.id,
    ...extra,
    cid,
  }
}
