// What happens to a message that is there already.
import type { Message, Poll, Reaction } from '../../conversation/types'
import { refreshChats } from '../refresh'
import { app } from '../../core/app'
import { $$ } from '../../core/dom'
import { S } from '../../core/state'
import { toast } from '../../core/ui/toast'

interface Place { id: number; chat_id: number }

/** The message as it stands in the open thread. */
function shown({ id, chat_id }: { id: number; chat_id?: number }): Message | undefined {
  return chat_id === undefined || S.activeChat?.id === chat_id ? S.messages.find(message => message.id === id) : undefined
}

function change(message: Message | undefined, fields: Partial<Message>): void {
  if (message) app.rerenderMsg(Object.assign(message, fields))
}

export function edited({ id, chat_id, text, edited_at }: Place & Pick<Message, 'text' | 'edited_at'>): void {
  change(shown({ id, chat_id }), { text, edited_at })
  pinSays(id)
  void refreshChats()
}

/** The bar above the thread shows the words of pinned messages. */
function pinSays(id: number): void { if (S.activeChat && S.pinIds?.has(id)) void app.loadPins(S.activeChat) }

/** The record comes without what only the copy on screen knows: ticks, an opened file. */
export async function editedWhole({ message }: { message: Message }): Promise<void> {
  if (message.enc || message.reply_enc) await app.e2eeDecryptMessages([message])
  const copy = shown(message)
  change(copy, { ...message, ...copy?._mediaUrl && { file_path: copy._mediaUrl } })
  pinSays(message.id)
  void refreshChats()
}

export function mediaReady({ id, chat_id, file_path, file_size }: Place & Pick<Message, 'file_path' | 'file_size'>): void {
  change(shown({ id, chat_id }), { file_path, ...file_size && { file_size } })
}

export function deleted({ id, chat_id }: Place): void {
  void app.purgeMessages(chat_id, [id])
  void refreshChats()
}

/** A one-time item is used up. While it is on screen here, its viewer takes care of it. */
export function burned({ id }: { id: number }): void {
  if (app._otOpen?.id !== id) app.dropMessage(id)
}

export function opened({ id, at }: { id: number; at: number }): void { change(shown({ id }), { viewed_at: at }) }

export function mediaPhotographed({ by }: { by: string }): void { toast(`📸 ${by} از رسانهٔ یک‌بارمصرفت عکس گرفت`) }

export function pinned({ id, chat_id, pinned: on, personal }: Place & { pinned: boolean; personal: boolean }): void {
  if (!personal) change(shown({ id, chat_id }), { pinned: on })
  if (S.activeChat?.id === chat_id) void app.loadPins(S.activeChat)
}

export function pollUpdated({ message_id: id, chat_id, poll }: { message_id: number; chat_id: number; poll: Poll }): void {
  const message = shown({ id, chat_id })
  if (!message) return
  message.poll = poll
  // Of a sealed poll the server has only numbered placeholders.
  app.e2eePollApply(message)
  app.rerenderMsg(message)
}

export function reactionsUpdated({ id, chat_id, reactions }: Place & { reactions: Reaction[] }): void {
  const message = shown({ id, chat_id })
  const before = new Set(message?.reactions?.map(({ emoji }) => emoji))
  change(message, { reactions })
  if (!message) return
  for (const chip of $$(`#msg-${id} [data-rx]`)) chip.classList.toggle('rx-new', !before.has(chip.dataset.rx!))
}
