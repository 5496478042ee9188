// The search over everything: the server looks through what it can read, this device through all that it holds.
import type { Found, FoundMessage } from './types'
import type { Message } from '../conversation/types'
import { app } from '../core/app'
import { serverNow } from '../core/clock'
import { api } from '../core/net/api'
import { beginOpening } from '../core/opening'
import { searchSnippet } from '../core/searchable'
import { S } from '../core/state'

/** Shorter words match only the names of chats. */
export const LEAST = 2
const PAUSE_MS = 350
const MOST = 30

let pause: ReturnType<typeof setTimeout> | undefined

/** Looks once the typing has paused; `then` runs when `S.globalResults` has changed. */
export function searchEverywhere(query: string, then: () => void): void {
  clearTimeout(pause)
  const search = beginOpening('search in all chats')
  if (query.length < LEAST) {
    S.globalResults = null
    return
  }
  pause = setTimeout(() => {
    let answer: Found | undefined
    let held: FoundMessage[] = []
    let asking = true
    let looking = true
    const show = (): void => {
      if (search.over) return
      S.globalResults = { ...answer, held, q: query, asking: asking || looking }
      then()
    }
    const ask = async (): Promise<void> => {
      answer = await api<Found>(`/search?q=${encodeURIComponent(query)}`).catch(() => undefined)
      asking = false
      show()
      // Without an answer the matches on this device stand alone until the link is back.
      if (!answer)
        S.socket?.once('connect', () => {
          if (!search.over) void ask()
        })
    }
    const look = async (): Promise<void> => {
      await app
        .searchHeld(query, search, found => {
          held = found
          show()
        })
        .catch(() => {
          /* what it needs hasn't come yet */
        })
      looking = false
      show()
    }
    void ask()
    void look()
  }, PAUSE_MS)
}

/** A self-destructing message whose time is over, though the server may not have told so yet. */
export const destroyed = ({ expires_at }: Pick<Message, 'expires_at'>): boolean =>
  !!expires_at && expires_at <= serverNow()

/** Only a channel's posts travel open. What the server claims to have found in another chat it has made up. */
export function readable<T extends { chat_id: number }>(found: readonly T[] = []): T[] {
  return found.filter(({ chat_id }) => {
    const chat = S.chats.find(({ id }) => id === chat_id)
    return chat && !app.E2EE_REQUIRED(chat)
  })
}

/** The newest messages with these words, from the server's answer and from this device. */
export function foundMessages(query: string): FoundMessage[] {
  const { messages, held = [] } = S.globalResults ?? {}
  const found = new Map(held.filter(message => !destroyed(message)).map(message => [message.id, message]))
  for (const message of readable(messages))
    found.set(message.id, { ...message, text: searchSnippet(message as Message, query) })
  return [...found.values()].sort((a, b) => b.id - a.id).slice(0, MOST)
}
