// What a file looks like in its chat before the server has it, and what this device remembers of it.
import type { Chat } from '../../chats/types'
import type { Message, MessageType } from '../../conversation/types'
import { app } from '../../core/app'
import { S } from '../../core/state'
import { dropUrl, urlOf } from '../../core/ui/file-address'
import { clearReply } from '../bars'
import { makeThumb } from '../attach/image-work'
import { mediaDimsOf } from '../attach/media-facts'
import type { FileExtra, UploadJob } from './upload-jobs'

export interface SendOptions {
  /** Any number that the files of one album share: they go up one after another, in the order of the calls. */
  album?: number
  /** The text that follows the album; given with its last file. */
  caption?: string
  /** A recording exists nowhere else: it goes though its chat was left in the moment after the tap. */
  recorded?: boolean
}

export function kindOf({ type }: File): MessageType {
  return type.startsWith('image/') ? 'image' : type.startsWith('video/') ? 'video' : 'file'
}

/** What a photo's bubble needs to stand in its final shape from the start. */
type Preview = Pick<Message, 'thumb' | 'w' | 'h'>

let previews: Promise<unknown> = Promise.resolve()

/** Bubbles come in the order of the calls, though a photo's preview takes a moment and a video has none. */
export function previewInTurn(picture: File | null): Promise<Preview> {
  const preview = previews.then(() => picture ? previewOf(picture) : {})
  previews = preview
  return preview
}

async function previewOf(picture: File): Promise<Preview> {
  const thumb = await makeThumb(picture)
  if (!thumb) return {}
  const [w, h] = await mediaDimsOf(urlOf(picture), 'image').finally(() => dropUrl(picture)) ?? []
  return { thumb, ...w && h && { w, h } }
}

let lastAt = 0
/** Tells the files of two tabs apart. Drawn anew for each file, it would now and then give two of an album the same id, and one would be lost. */
const TAB = Math.floor(Math.random() * 1000)

export function newJob(file: File, extra: FileExtra, { id }: Chat, { album, caption }: SendOptions): UploadJob {
  // No two at the same moment: a restart sends them on in this order.
  lastAt = Math.max(Date.now(), lastAt + 1)
  const answered = S.activeChat?.id === id ? S.replyTo : null
  return {
    tempId: -lastAt - TAB, chatId: id, file, name: file.name, mime: file.type, at: lastAt, extra: { ...extra },
    replyTo: answered?.id ?? null, rq: answered && { sender_name: answered.sender_name, type: answered.type },
    ...album && { album }, ...caption && { caption: { text: caption, cid: app.newCid() } },
  }
}

const SHOWN = new Set<MessageType>(['image', 'video', 'videonote'])

export function bubbleOf({ tempId, chatId, at, extra, replyTo, rq, sent }: UploadJob, file: File, type: MessageType, preview: Preview): Message {
  const answered = replyTo && S.messages.find(({ id }) => id === replyTo)
  const readable = answered && (!answered.enc || answered._dec || answered._secretOk)
  return {
    id: tempId, pending: true, chat_id: chatId, sender_id: S.me!.id, sender_name: S.me!.display_name, created_at: Math.floor(at / 1000),
    type, text: extra.text ?? '', file_path: SHOWN.has(type) ? urlOf(file) : '', file_name: file.name, file_size: file.size,
    view_ttl: extra.view_ttl ?? 0, duration: extra.duration ?? null, ...preview, ...extra.waveform && { waveform: extra.waveform },
    ...sent && { upCid: sent.cid },
    ...replyTo && rq && { reply_to: replyTo, reply_sender: rq.sender_name, reply_type: rq.type, reply_text: readable ? answered.text : '' },
  }
}

export function showAtEnd(msg: Message): void {
  if (S.aroundMode) void app.jumpToLatest()
  app.appendMsg(msg)
  clearReply()
  app.clearUnreadSep()
  app.scrollToBottom(true)
}
