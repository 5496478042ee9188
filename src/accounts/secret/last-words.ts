// What somebody still wanted to say in a secret chat when the other side deleted it.
import { app } from '../../core/app'
import { ck } from '../../core/net/offline'
import { onlyTab } from '../../core/only-tab'
import { S } from '../../core/state'
import { toast } from '../../core/ui/toast'
import { outboxAll, outboxDrop } from '../outbox/outbox-list'
import type { SecretChat } from '../types'

/**
 * The words go into their writer's notes, as for any chat that is gone, but into the field: only its writer sends a secret
 * chat's words in another way, or a server could get them by calling the chat ended. True when there were any.
 */
async function keepLastWords(id: number): Promise<boolean> {
  const queued = (await outboxAll()).filter(({ chat_id }) => chat_id === id)
  const draft = app.draftKeyOf(id)
  const words = queued.filter(({ type, edits }) => type === 'text' && !edits).map(({ preview }) => preview)
  words.push(app.draftOf(draft))
  const left = words.filter(text => text.trim()).join('\n')
  if (left) {
    await app.chatsKnown()
    const notes = S.chats.find(({ type }) => type === 'saved')
    // Those of an app that has opened from its copy may be somebody else's. The next list of secret chats tries again.
    if (!notes || S.bootOffline || !app.addToDraft(notes.id, left)) return false
  }
  if (app.draftOf(draft)) app.keepDraft(draft, '')
  for (const { cid } of queued) await outboxDrop(cid)
  return !!left
}

const KEPT = 'متنِ نفرستاده‌ات در «پیام‌های ذخیره‌شده» است'

/** Who has ended it: the other side, or the user on another device, perhaps to begin it anew there. */
export type End = 'by the other' | 'by oneself' | 'begun anew'

/** `chat` as it was known until now, if it was. */
export async function leaveEnded(id: number, chat: SecretChat | undefined, how: End): Promise<void> {
  const open = S.activeChat?.id === id
  if (open && !chat) return
  if (open) app.closeChat()
  let kept = false
  // Each tab hears of the end.
  await onlyTab(ck('last-words'), async () => {
    kept = await keepLastWords(id)
  })
  const peer = chat?.state !== 'pending' && !chat?.elsewhere && chat?.peer
  const end = {
    'begun anew': 'این چتِ مخفی روی دستگاهِ دیگرت از نو شروع شده',
    'by oneself': peer && `چتِ مخفی‌ات با ${peer.display_name} روی دستگاهِ دیگرت حذف شد`,
    'by the other': open ? 'چتِ مخفی توسط مخاطب حذف شد' : peer && `${peer.display_name} چتِ مخفی‌تان را حذف کرد`,
  }[how]
  if (!end && !kept) return
  const tell = (): void => toast([end, kept && KEPT].filter(Boolean).join(' — '))
  // A chat doesn't vanish while nobody looks. What else is to be done meanwhile doesn't wait for that.
  if (document.hidden) document.addEventListener('visibilitychange', tell, { once: true })
  else tell()
}
