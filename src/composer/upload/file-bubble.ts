// What a file looks like in its chat before the server has it, and what this device remembers of it.
import type { Chat } from '../../chats/types'
import type { Message, MessageType } from '../../conversation/types'
import { app } from '../../core/app'
import { byServer } from '../../core/clock'
import { $ } from '../../core/dom'
import { randomBytes } from '../../core/pure/bytes'
import { S } from '../../core/state'
import { dropUrl, urlOf } from '../../core/ui/file-address'
import { clearReply } from '../bars'
import { handOver } from './kept-files'
import type { FileExtra, UploadJob } from './upload-jobs'

export interface SendOptions {
  /** Any number that the files of one album share: they go up one after another, in the order of the calls. */
  album?: number
  /** The text that follows the album; given with its last file. */
  caption?: string
  /** The waiting recording that is sent. */
  note?: string
}

export function kindOf({ type }: Pick<Blob, 'type'>): MessageType {
  // A drawing's own type is lost once it is sealed, so nobody could look at it.
  return /^image\/(?!svg)/.test(type) ? 'image' : type.startsWith('video/') ? 'video' : 'file'
}

/** Whoever looked at the photo before the tap has it on screen: so its bubble has its final shape from the start. */
function shapeOf(photo: File): UploadJob['shape'] {
  const shown = $<HTMLImageElement>(`img[src="${urlOf(photo)}"]`)
  dropUrl(photo)
  return shown?.naturalWidth ? { w: shown.naturalWidth, h: shown.naturalHeight } : {}
}

/** Tells the files of two tabs apart. Drawn anew for each file, it would now and then give two of an album the same id, and one would be lost. */
const TAB = Math.floor(Math.random() * 1000)

export function newJob(file: File, extra: FileExtra, { id }: Chat, { album, caption, note }: SendOptions): UploadJob {
  const at = app.sentAt()
  const answered = S.activeChat?.id === id ? S.replyTo : null
  return {
    tempId: -at - TAB,
    chatId: id,
    bytes: handOver(file),
    cid: app.newCid(),
    secret: randomBytes(32),
    name: file.name,
    mime: file.type,
    at,
    extra: { ...extra },
    ...(kindOf(file) === 'image' && { shape: shapeOf(file) }),
    replyTo: answered?.id ?? null,
    rq: answered && { sender_name: answered.sender_name, type: answered.type },
    ...(note && { note }),
    ...(album && { album }),
    ...(caption && { caption: { text: caption, cid: app.newCid() } }),
  }
}

const SHOWN = new Set<MessageType>(['image', 'video', 'videonote'])

export function bubbleOf(
  { tempId, chatId, at, extra, replyTo, rq, cid, shape }: UploadJob,
  file: File,
  type: MessageType,
): Message {
  const answered = replyTo && S.messages.find(({ id }) => id === replyTo)
  const readable = answered && (!answered.enc || answered._dec || answered._secretOk)
  return {
    id: tempId,
    pending: true,
    chat_id: chatId,
    sender_id: S.me!.id,
    sender_name: S.me!.display_name,
    created_at: byServer(at),
    type,
    text: extra.text ?? '',
    file_path: SHOWN.has(type) ? urlOf(file) : '',
    file_name: file.name,
    file_size: file.size,
    view_ttl: extra.view_ttl ?? 0,
    duration: extra.duration ?? null,
    ...shape,
    ...(extra.waveform && { waveform: extra.waveform }),
    upCid: cid,
    ...(replyTo &&
      rq && {
        reply_to: replyTo,
        reply_sender: rq.sender_name,
        reply_type: rq.type,
        reply_text: readable ? answered.text : '',
      }),
  }
}

/** The file, and below an album its words: they wait there under the name that they will have in the queue. */
export function show(msg: Message, { caption, tempId }: UploadJob): void {
  app.appendMsg(msg)
  const { chat_id, sender_id, sender_name, created_at } = msg
  if (caption)
    app.appendMsg({
      id: tempId * 2,
      pending: true,
      type: 'text',
      chat_id,
      sender_id,
      sender_name,
      created_at,
      ...caption,
    })
}

export function showAtEnd(msg: Message, job: UploadJob): void {
  show(msg, job)
  clearReply()
  app.clearUnreadSep()
  app.scrollToBottom(true)
}
