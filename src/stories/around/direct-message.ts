import type { Story, StoryUser } from '../types'
import { keepReplyDraft, replyDraft } from '../viewer/reply-drafts'
import { app } from '../../core/app'
import { Explained } from '../../core/failures'
import { toast } from '../../core/ui/toast'

/** Writes to a story's owner, in the private chat. False when it was refused, and the user knows why; fails when it didn't get through. */
export async function dmTo({ id: user_id }: StoryUser, { id: story_id }: Story, text: string): Promise<boolean> {
  const chat = await app.privateChat(user_id)
  const sealed = await app.e2eeSeal(chat, text)
  if (!sealed) return false
  // Sent again after a lost answer it keeps its name, so that the server stores one.
  const name = `name ${story_id} ${text}`
  const cid = replyDraft(name) || app.newCid()
  keepReplyDraft(name, cid)
  const outcome = await app.emitSend({ chat_id: chat.id, type: 'text', ...sealed, story_id, cid })
  if (!outcome.ok && !outcome.error) throw new Explained('ارسال نشد')
  keepReplyDraft(name)
  if (!outcome.ok) toast(outcome.error!)
  return !!outcome.ok
}
