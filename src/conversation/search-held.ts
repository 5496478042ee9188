// Looks for words in all that this device holds of the chats: of sealed ones the server can read nothing, and without a network there is nothing else.
import { isAlive } from './history/alive'
import { storedThread } from './history/device'
import { deleting } from './history/shown'
import { saidIn, type Said } from './history/view'
import type { Message } from './types'
import type { Chat, FoundMessage } from '../chats/types'
import { app } from '../core/app'
import type { Opening } from '../core/opening'
import { searchableText, searchSnippet } from '../core/searchable'
import { S } from '../core/state'
import { normSearch } from '../core/text'

const MOST = 30

const newestIn = ({ last_message }: Chat): number => last_message?.id ?? 0

/** Tells the newest messages with these words, again whenever it finds a newer one. Settles when no other can follow. */
export async function searchHeld(
  query: string,
  search: Pick<Opening, 'over'>,
  tell: (found: FoundMessage[]) => void,
): Promise<void> {
  const wanted = normSearch(query)
  let found: FoundMessage[] = []
  for (const chat of [...S.chats].sort((a, b) => newestIn(b) - newestIn(a))) {
    if (found.length === MOST && newestIn(chat) < found[MOST - 1]!.id) return
    let words = saidIn.get(chat.id)
    if (!words) saidIn.set(chat.id, (words = openWords(chat.id)))
    const said = await words
    if (search.over) return
    const newest = app.openedLast(chat)
    const listed = newest ? [newest] : []
    const here = [...said, ...saidBy(listed.filter(({ id }) => !said.some(({ message }) => message.id === id)))]
      .filter(({ message, folded }) => folded.includes(wanted) && isAlive(message) && !deleting.has(message.id))
      .slice(-MOST)
      .map(({ message }) => ({
        ...message,
        chat_id: chat.id,
        chat_title: chat.title,
        text: searchSnippet(message, query),
      }))
    if (!here.length) continue
    found = [...found, ...here].sort((a, b) => b.id - a.id).slice(0, MOST)
    tell(found)
  }
}

async function openWords(chatId: number): Promise<Said[]> {
  const { list } = await storedThread(chatId)
  // What a message answers isn't looked through, and stays sealed.
  return saidBy(await app.e2eeDecryptMessages(list.map(message => ({ ...message, reply_enc: 0 as const }))))
}

/** Only what a result shows is kept: a thousand chats have many previews of pictures. */
function saidBy(messages: readonly Message[]): Said[] {
  return messages.flatMap(message => {
    const text = searchableText(message)
    const { id, chat_id, sender_id, sender_name, created_at, expires_at } = message
    return text
      ? {
          message: { id, chat_id, sender_id, sender_name, created_at, expires_at, type: 'text', text },
          folded: normSearch(text),
        }
      : []
  })
}
