// Recordings that wait to be sent. They stay on this device, each in its chat, until they are sent or thrown away.
import { app } from '../../core/app'
import { filesGet, filesPut } from '../../core/net/file-copies'
import { ck, namesBelow, offDel } from '../../core/net/offline'
import { S } from '../../core/state'
import { toast } from '../../core/ui/toast'
import { NOTES } from '../upload/kept-files'
import { lockJob } from '../upload/upload-jobs'

export interface Note {
  id: string
  chatId: number
  type: 'voice' | 'videonote'
  file: Blob
  /** The file's. */
  name: string
  /** Seconds. */
  duration: number
  /** How loud a voice was, one sample every 90 ms. */
  samples?: readonly number[]
}

/** By id; whoever signs in on this page later has others. */
const waiting = new Map<string, Note & { owner: number; isKept: boolean }>()

const mine = (): (Note & { isKept: boolean })[] => [...waiting.values()].filter(({ owner }) => owner === S.me?.id)

export function noteIn(chatId: number): Note | undefined {
  return mine().find(note => note.chatId === chatId)
}
export function notesWaiting(): number {
  return mine().length
}
/** Whether one lies only in this page, and would go with it. */
export function isNoteUnkept(): boolean {
  return mine().some(({ isKept }) => !isKept)
}

/** Settles when a killed app would find it again. A longer recording takes the place of the shorter one. */
export async function keepNote(note: Note): Promise<void> {
  const here = { ...note, owner: S.me!.id, isKept: false }
  waiting.set(note.id, here)
  // Another tab that starts now leaves it alone. Nobody needs the lock after this page.
  void lockJob(note.id)
  // Small beside films, and its job takes its place among the copies in one step.
  here.isKept = (await filesPut(NOTES + note.id, note, 'kv')) !== null
}

/** Forgets a recording that is being sent; the upload's job removes its file from the device. */
export function noteSent(id: string): void {
  waiting.delete(id)
}

export async function dropNote(id: string): Promise<void> {
  waiting.delete(id)
  await offDel('kv', ck(NOTES + id))
}

/** Finds what earlier pages, or tabs that are closed now, have left. True when there is any. */
export async function findNotes(): Promise<boolean> {
  const owner = S.me?.id
  let found = false
  for (const id of await namesBelow(NOTES)) {
    if (waiting.has(id) || !(await lockJob(id))) continue
    const note = (await filesGet<Note>(NOTES + id))?.v
    if (note && owner === S.me?.id) waiting.set(id, { ...note, owner: owner!, isKept: true })
    found = true
  }
  return found
}

/** A list from this device, or none at all, doesn't tell that a chat is gone. */
export async function keepLostNotes(): Promise<void> {
  const lost = (): Note[] => mine().filter(({ chatId }) => !S.chats.some(({ id }) => id === chatId))
  if (lost().length && S.chatsAt !== 0) await app.refreshChats()
  // Nobody else has these words: they wait in their speaker's own notes.
  const own = S.chats.find(({ type }) => type === 'saved')
  if (S.chatsAt !== 0 || S.bootOffline || !own) return
  for (const note of lost()) {
    void keepNote({ ...note, chatId: own.id })
    toast('پیامِ ضبط‌شده‌ات در «پیام‌های ذخیره‌شده» است')
  }
}
