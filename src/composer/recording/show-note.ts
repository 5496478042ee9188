// A recording that waits in its chat comes back on the screen with it.
import type { Chat } from '../../chats/types'
import { S } from '../../core/state'
import { toast } from '../../core/ui/toast'
import { composerOf } from '../field'
import { recorders, resetBtn } from '../round-button'
import { keepLostNotes, keepNote, noteIn, type Note } from './kept-notes'
import { isRecording } from './recorders'

const LEFT: Record<Note['type'], string> = {
  voice: 'پیام صوتی نیمه‌کاره ماند — در همان گفتگو منتظرت است',
  videonote: 'پیام ویدیویی نیمه‌کاره ماند — در همان گفتگو منتظرت است',
}

/** Its chat was left, or only drawn anew. Put aside, it comes back with the next opening. */
export async function waitInChat(chat: Chat, note: Note, aside = false): Promise<void> {
  await keepNote(note)
  if (composerOf(chat.id) && !aside) return showNote(chat)
  toast(LEFT[note.type])
  // Its speaker may have been taken out of the chat meanwhile.
  await keepLostNotes()
}

export async function showNote(chat: Chat): Promise<void> {
  if (!noteIn(chat.id)) return
  const loaded = await recorders.load().catch(() => undefined /* it waits for the next time */)
  const composer = composerOf(chat.id)
  const note = noteIn(chat.id)
  if (!loaded || !composer || !note || isRecording()) return
  if (note.type === 'voice') loaded.showVoiceNote(composer, note, () => resetBtn(chat))
  else loaded.showVideoNote(chat, note)
}

/** In the open chat, if one waits there. */
export function showNoteHere(): void {
  if (S.activeChat) void showNote(S.activeChat)
}
