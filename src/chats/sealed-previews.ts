// Opens the words of each chat's newest message with the keys on this device. Files are never fetched for it.
import type { Chat } from './types'
import type { Message } from '../conversation/types'
import { isSecretChat } from './chat'
import { app } from '../core/app'
import { inBatches } from '../core/batches'
import { S } from '../core/state'
import { withoutTurns } from '../core/text'

interface Opened {
  sealed: string
  words: Pick<Message, 'text' | 'file_name' | '_dec'>
}

/** By chat, the previews that were opened last: that on the screen, and that of a list to come. In memory only: the list and its copy on the device keep them sealed. */
const opened = new Map<number, readonly Opened[]>()
const openedIn = (chatId: number, text?: string): Opened | undefined =>
  opened.get(chatId)?.find(({ sealed }) => sealed === text)

/** A chat's newest message, with its words if this device could open them. */
export function openedLast({ id, last_message: last }: Chat): Message | null | undefined {
  return last && { ...last, ...openedIn(id, last.text)?.words }
}

/** Sealed for keys that aren't here: tried again only once there is another one. */
let shut = new Set<string>()

/** This device has got another key. */
export function tryAllAgain(): void {
  shut = new Set()
}

/** Opens the previews that weren't opened yet. One without its key stays sealed, so that a later key can open it. */
export async function e2eeDecryptPreviews(chats: Chat[]): Promise<void> {
  // A try from before a new key says nothing about that one.
  const closed = shut
  await inBatches(chats, async chat => {
    const { id, last_message: message } = chat
    if (!message?.enc || !message.text || openedIn(id, message.text)) return
    const seal = message.enc_key ?? message.text
    if (closed.has(seal)) return
    try {
      const body = isSecretChat(chat)
        ? await app.SECRET.decrypt(id, S.secret!.get(id)?.peer_pub, message.text)
        : message.enc_key && (S.e2eeReady || app.E2EE.hasOld())
          ? await app.E2EE.decrypt(message.text, message.enc_key)
          : null
      if (typeof body !== 'string') return
      opened.set(id, [{ sealed: message.text, words: wordsOf(message, body) }, ...(opened.get(id) ?? []).slice(0, 1)])
    } catch {
      closed.add(seal) /* the row says only of what kind it is */
    }
  })
  // A key has come meanwhile, when these rows stood in no list yet.
  if (closed !== shut) await e2eeDecryptPreviews(chats)
}

function wordsOf({ type, file_name }: Message, body: string): Opened['words'] {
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
