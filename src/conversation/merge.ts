// What the newest page of a chat makes of the window on screen.
import type { Message } from './types'
import { inOrder, isUnsent, newestStoredId } from './window'

/** So many messages come at most, and then there are more behind them. */
export const PAGE = 50

/** The part of the shared state that is the window. */
export interface Shown {
  messages: Message[]
  oldestId: number | null
  allLoaded: boolean
  aroundMode?: boolean
  /** Arrived below a stretch of the past, and waiting there. */
  aroundLive?: Message[]
}

export interface NewestPage {
  messages: Message[]
  /** There is more behind it. */
  full?: boolean
  /** The device's copy, because the server can't be reached. */
  copied?: boolean
}

export interface Circumstances {
  /** The newest stored message when the page was asked for: what is newer came over the link meanwhile. */
  startMax: number
  /** Only what changed while nobody looked is wanted: pages that the reader has scrolled through stay. */
  catchUp?: boolean
  /** The reader is up in the past and mustn't lose their place. */
  hold?: boolean
  /** The window on screen is the device's copy: nobody knows yet whether there is more. */
  wasCopied?: boolean
}

/** Bubbles that the server hasn't got yet. One whose send did land gives way to the stored message. */
export function stillUnsent(shown: readonly Message[], answer: readonly Message[]): Message[] {
  const landed = new Set(answer.map(message => message.client_id).filter(Boolean))
  return shown.filter(message => isUnsent(message) && !landed.has(message.cid) && !landed.has(message.upCid))
}

/** The page with what the link has told since the server wrote it: how far messages have come, and their newer words. */
export function upToDate(answer: readonly Message[], shown: readonly Message[]): Message[] {
  const known = new Map(shown.map(message => [message.id, message]))
  return answer.map(message => {
    const here = known.get(message.id)
    if (!here) return message
    if ((here.edited_at ?? 0) > (message.edited_at ?? 0)) return here
    return Object.assign(message, here.delivered && { delivered: 1 }, here.read && { read: 1 })
  })
}

export function mergeNewest(shown: Shown, { messages: answer, full, copied }: NewestPage, { startMax, catchUp, hold, wasCopied }: Circumstances): Shown {
  const stored = shown.messages.filter(message => !isUnsent(message))
  const unsent = stillUnsent(shown.messages, answer)
  const first = answer[0]?.id ?? Infinity, newest = newestStoredId(answer)
  // What the server leaves out it has deleted; a copy just doesn't know it yet.
  const last = copied && !shown.aroundMode ? newest : Math.max(newest, startMax)
  const answered = new Set(answer.map(({ id }) => id))
  const live = inOrder([...stored, ...shown.aroundLive ?? []]).filter(({ id }) => id > last && !answered.has(id))

  const joins = !full || (startMax > 0 && startMax >= first)
  if (catchUp && hold && !joins && stored.length) {
    // More than a page has come. The reader stays where they are, and scrolls into what lies between.
    const { oldestId, allLoaded } = shown
    return { messages: [...stored.filter(({ id }) => id <= startMax), ...unsent], oldestId, allLoaded, aroundMode: true, aroundLive: live }
  }

  const older = catchUp && full && joins ? stored.filter(({ id }) => id < first) : []
  const next = [...older, ...answer, ...live]
  return {
    messages: [...next, ...unsent],
    oldestId: next[0]?.id ?? null,
    allLoaded: !full || (older.length > 0 && !wasCopied && shown.allLoaded),
    aroundMode: false, aroundLive: [],
  }
}
