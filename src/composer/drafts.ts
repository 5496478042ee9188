// What was written and not sent yet, kept on this device by account and chat: no reload and no refusal loses a word.
import type { Message } from '../conversation/types'
import { deviceMemory } from '../core/device'
import { S } from '../core/state'

/** Where a chat's draft is stored. One from before drafts had accounts moves to whoever opens the chat first. */
export function draftKeyOf(chatId: number): string {
  const key = `draft:${S.me?.id ?? 0}:${chatId}`
  const older = `draft:${chatId}`
  const words = deviceMemory.get(older)
  if (words !== null) {
    if (deviceMemory.get(key) === null) deviceMemory.set(key, words)
    deviceMemory.del(older)
  }
  return key
}

/** Texts of one chat that have left the field and may still be refused. */
interface Leaving {
  texts: string[]
  /** Where those that came back end in what is being written. */
  returned: number
}

const leaving = new Map<string, Leaving>()

/** What a full device didn't take: it is kept as long as this page. */
const unkept = new Map<string, string>()

/** What belongs into the field. */
export function draftOf(key: string): string {
  return unkept.get(key) ?? deviceMemory.get(key) ?? ''
}

export function keepDraft(key: string, words: string): void {
  unkept.delete(key)
  if (!words.trim()) deviceMemory.del(key)
  else if (!deviceMemory.set(key, words)) unkept.set(key, words)
}

/** A text has left the field for the queue; the field is empty now. */
export function letGo(key: string, text: string): void {
  const on = leaving.get(key) ?? { texts: [], returned: 0 }
  leaving.set(key, { ...on, texts: [...on.texts, text] })
  keepDraft(key, '')
}

/** The text may go, or was refused: then `written`, what has been written since, comes back with it. */
export function landed(key: string, text: string, written: string, refused: boolean): string {
  const { texts, returned } = leaving.get(key)!
  const words = refused ? comeBack(written, returned, text) : { all: written, end: returned }
  const rest = texts.filter((_, at) => at !== texts.indexOf(text))
  if (rest.length) leaving.set(key, { texts: rest, returned: words.end })
  else leaving.delete(key)
  if (refused) keepDraft(key, words.all)
  return words.all
}

/** Texts refused one after another stand in the order in which they were sent, above whatever was written after them. */
function comeBack(written: string, returned: number, text: string): { all: string; end: number } {
  const before = written.slice(0, returned)
  const after = written.slice(returned)
  const back = before ? `${before}\n${text}` : text
  return { all: after.trim() ? `${back}${after.startsWith('\n') ? '' : '\n'}${after}` : back, end: back.length }
}

/** By message, new words that were neither saved nor given up: Back, a swipe or another chat comes easily. In memory only, for those of secret chats too. */
export const rewritten = new Map<number, string>()

export function keepRewritten({ id, text }: Message, words = text): void {
  if (words === text) rewritten.delete(id)
  else rewritten.set(id, words)
}
