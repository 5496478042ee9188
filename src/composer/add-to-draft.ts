import { app } from '../core/app'
import { deviceMemory } from '../core/device'
import { S } from '../core/state'
import { draftKeyOf, draftOf, keepDraft } from './drafts'
import { composerOf, write } from './field'

/** Puts words from elsewhere below those in a chat's field. False when the device takes no more; then nothing has changed. */
export function addToDraft(chatId: number, words: string): boolean {
  const draft = draftKeyOf(chatId)
  const all = [draftOf(draft), words].filter(Boolean).join('\n')
  if (!deviceMemory.set(draft, all)) return false
  keepDraft(draft, all)
  const open = composerOf(chatId)
  if (open && !S.editMsg) write(open.field, all)
  app.patchChat(chatId)
  return true
}
