import type { Story, StoryUser } from '../types'
import { app } from '../../core/app'
import { Explained } from '../../core/failures'
import { toast } from '../../core/ui/toast'

/** Names of messages that have left without an answer. Sent again they keep their name, so that the server stores one. */
const unanswered = new Map<string, string>()

/** Writes to a story's owner, in the private chat. False when it was refused, and the user knows why; fails when it didn't get through. */
export async function dmTo({ id: user_id }: StoryUser, { id: story_id }: Story, text: string): Promise<boolean> {
  const chat = await app.privateChat(user_id)
  const sealed = await app.e2eeSeal(chat, text)
  if (!sealed) return false
  const same = `${story_id} ${text}`
  const cid = unanswered.get(same) ?? app.newCid()
  unanswered.set(same, cid)
  const outcome = await app.emitSend({ chat_id: chat.id, type: 'text', ...sealed, story_id, cid })
  if (!outcome.ok && !outcome.error) throw new Explained('ارسال نشد')
  unanswered.delete(same)
  if (outcome.ok) void app.refreshChats()
  else toast(outcome.error!)
  return !!outcome.ok
}
