// Opens the words of each chat's newest message with the keys on this device. Files are never fetched for it.
import type { Chat } from './types'
import type { Message } from '../conversation/types'
import { isSecretChat } from './chat'
import { renderChatList } from './list'
import { app } from '../core/app'
import { inBatches } from '../core/batches'
import { S } from '../core/state'
import { withoutTurns } from '../core/text'

type Opened = Pick<Message, 'text' | 'file_name' | '_dec'>

/** By chat, the last preview that was opened. Every new message reloads the whole list, and most previews are the same as before. */
const opened = new Map<number, { sealed: string; words: Opened }>()

/** Sealed for keys that aren't here: tried again only once there is another one. */
let shut = new Set<string>()

/** Opens the previews on screen with a key that this device has just got, without asking the server. */
export async function openPreviews(): Promise<void> {
  shut = new Set()
  await e2eeDecryptPreviews(S.chats)
  renderChatList()
}

/** Writes the opened words into the records. A preview without its key stays sealed, so that a later key can open it. */
export async function e2eeDecryptPreviews(chats: Chat[]): Promise<void> {
  // A try from before a new key says nothing about that one.
  const closed = shut
  await inBatches(chats, async chat => {
    const { id, last_message: message } = chat
    if (!message?.enc || message._dec || !message.text) return
    const seal = message.enc_key ?? message.text
    if (closed.has(seal)) return
    const known = opened.get(id)
    if (known?.sealed === message.text) return void Object.assign(message, known.words)
    try {
      const body = isSecretChat(chat)
        ? await app.SECRET.decrypt(id, S.secret!.get(id)?.peer_pub, message.text)
        : message.enc_key && (S.e2eeReady || app.E2EE.hasOld())
          ? await app.E2EE.decrypt(message.text, message.enc_key)
          : null
      if (typeof body !== 'string') return
      const words = wordsOf(message, body)
      opened.set(id, { sealed: message.text, words })
      Object.assign(message, words)
    } catch {
      closed.add(seal) /* the row says only of what kind it is */
    }
  })
  // A key has come meanwhile, when these rows stood in no list yet.
  if (closed !== shut) await e2eeDecryptPreviews(chats)
}

function wordsOf({ type, file_name }: Message, body: string): Opened {
  const text = app.e2eeQuoteText(type, body) || (type === 'poll' ? '📊' : '')
  return { text, file_name: app.E2EE_MEDIA_TYPES.has(type) ? fileName(body) || file_name : file_name, _dec: true }
}

/** A sealed file's own name is in its seal, where its sender may have written anything. */
function fileName(body: string): string {
  try {
    const { name } = Object(JSON.parse(body)) as { name?: unknown }
    return typeof name === 'string' ? withoutTurns(name) : ''
  } catch {
    return '' /* not one of ours */
  }
}
