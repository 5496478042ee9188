// The search over everything: the server looks through what it can read, this device through what it has opened.
import type { Found, FoundMessage } from './types'
import type { Message } from '../conversation/types'
import { app } from '../core/app'
import { serverNow } from '../core/clock'
import { api } from '../core/net/api'
import { beginOpening } from '../core/opening'
import { searchableText, searchSnippet } from '../core/searchable'
import { S } from '../core/state'
import { normSearch } from '../core/text'

/** Shorter words match only the names of chats. */
export const LEAST = 2
const PAUSE_MS = 350
/** On a link that stalls, what this device has found stands there meanwhile. */
const PATIENCE_MS = 1500
const MOST = 30

let pause: ReturnType<typeof setTimeout> | undefined

/** Asks once the typing has paused; `then` runs when `S.globalResults` has changed. */
export function searchEverywhere(query: string, then: () => void): void {
  clearTimeout(pause)
  const search = beginOpening('search in all chats')
  if (query.length < LEAST) {
    S.globalResults = null
    return
  }
  const show = (found: Found, asking = false): void => {
    if (search.over) return
    S.globalResults = { ...found, q: query, asking }
    then()
  }
  const ask = async (): Promise<void> => {
    const patience = setTimeout(() => show({}, true), PATIENCE_MS)
    const found = await api<Found>(`/search?q=${encodeURIComponent(query)}`).catch(() => undefined)
    clearTimeout(patience)
    show(found ?? {})
    // Without an answer the matches on this device stand alone until the link is back.
    if (!found)
      S.socket?.once('connect', () => {
        if (!search.over) void ask()
      })
  }
  pause = setTimeout(() => void ask(), PAUSE_MS)
}

/** A self-destructing message whose time is over, though the server may not have told so yet. */
export const destroyed = ({ expires_at }: Message): boolean => !!expires_at && expires_at <= serverNow()

/** Only a channel's posts travel open. What the server claims to have found in another chat it has made up. */
export function readable<T extends { chat_id: number }>(found: readonly T[] = []): T[] {
  return found.filter(({ chat_id }) => {
    const chat = S.chats.find(({ id }) => id === chat_id)
    return chat && !app.E2EE_REQUIRED(chat)
  })
}

/** The newest messages with these words, from the server's answer and from this device. */
export function foundMessages(query: string): FoundMessage[] {
  const found = new Map(
    readable(S.globalResults?.messages).map(message => [
      message.id,
      { ...message, text: searchSnippet(message as Message, query) },
    ]),
  )
  const wanted = normSearch(query)
  for (const chat of S.chats.filter(app.E2EE_REQUIRED)) {
    const held = [
      ...(S.activeChat?.id === chat.id ? S.messages : []),
      ...(S.msgCache?.get(chat.id) ?? []),
      chat.last_message,
    ]
    for (const message of held) {
      if (
        !message ||
        message.id <= 0 ||
        found.has(message.id) ||
        destroyed(message) ||
        !normSearch(searchableText(message)).includes(wanted)
      )
        continue
      found.set(message.id, {
        ...message,
        chat_id: chat.id,
        chat_title: chat.title,
        text: searchSnippet(message, query),
      })
    }
  }
  return [...found.values()].sort((a, b) => b.id - a.id).slice(0, MOST)
}
