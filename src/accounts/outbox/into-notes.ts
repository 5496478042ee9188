// What somebody still wanted to say in a chat that is over.
import { app } from '../../core/app'
import { S } from '../../core/state'
import { outboxAll, outboxDrop } from './outbox-list'

/**
 * The words go into their writer's notes, and there into the field: nothing unsent ever leaves by itself, or a server could get it
 * by calling the chat ended. What isn't words, and what was to destroy itself, is dropped. Answers what the writer should hear.
 */
export async function intoNotes(chatId: number): Promise<string> {
  const queued = (await outboxAll()).filter(({ chat_id }) => chat_id === chatId)
  const draft = app.draftKeyOf(chatId)
  const isWords = ({ type, payload, edits }: (typeof queued)[number]): boolean =>
    type === 'text' && !payload.ttl && !payload.forward_of && !payload.forward_src_id && !edits?.fleeting
  const words = [...queued.filter(isWords).map(({ preview }) => preview), app.draftOf(draft)]
    .filter(text => text.trim())
    .join('\n')
  if (words) {
    await app.chatsKnown()
    const notes = S.chats.find(({ type }) => type === 'saved')
    // Those of an app that has opened from its copy may be somebody else's, and a full phone has no room. The next list tries again.
    if (!notes || S.bootOffline || !app.addToDraft(notes.id, words)) return ''
  }
  if (app.draftOf(draft)) app.keepDraft(draft, '')
  for (const { cid } of queued) await outboxDrop(cid)
  return [
    words && 'متنِ نفرستاده‌ات در «پیام‌های ذخیره‌شده» است',
    queued.some(item => !isWords(item)) && 'چیزی که منتظرِ ارسال بود فرستاده نشد: گفتگویش دیگر نیست',
  ]
    .filter(Boolean)
    .join(' — ')
}
