// Moves the window over the chat's history: page by page under the reader's scrolling, or straight to one message.
import type { Message } from './types'
import { living } from './copies'
import { syncJumpButton } from './jump-button'
import { PAGE, stillUnsent } from './merge'
import { holdPlace, noteEnd, threadBox } from './place'
import { gotoMsg } from './rows/scroll-to'
import { drawStretch, renderMessages } from './thread'
import { inOrder, isUnsent, newestStoredId, newWindow, sameWindow } from './window'
import { app } from '../core/app'
import { api } from '../core/net/api'
import { S } from '../core/state'
import { toast } from '../core/ui/toast'

interface Page {
  messages: Message[]
  /** Whether newer ones follow. */
  more?: boolean
}

async function ask(chatId: number, place: string): Promise<Page & { count: number }> {
  const { messages, more } = await api<Page>(`/chats/${chatId}/messages?${place}`)
  await app.e2eeDecryptMessages(messages)
  return { messages: living(messages), more, count: messages.length }
}

/** The pages that are on their way: scrolling asks for each many times. */
const asked = new Set<string>()

/** Loads a page beside the window, once. When that fails nothing is said: the next scrolling asks again. */
async function pageBeside(place: string, use: (page: Awaited<ReturnType<typeof ask>>) => void): Promise<void> {
  const chatId = S.activeChat!.id, key = `${chatId}?${place}`
  if (asked.has(key)) return
  asked.add(key)
  showSpinner()
  const current = sameWindow()
  const page = await ask(chatId, place).catch(() => null)
  asked.delete(key)
  showSpinner()
  if (page && current()) use(page)
}

function showSpinner(): void {
  threadBox()?.classList.toggle('loads-older', [...asked].some(key => key.startsWith(`${S.activeChat?.id}?before`)))
}

/** Those of a page that the window doesn't have. */
function fresh(messages: readonly Message[]): Message[] {
  const known = new Set(S.messages.map(({ id }) => id))
  return messages.filter(({ id }) => !known.has(id))
}

/** Puts the next older page on top. */
export async function loadOlder(): Promise<void> {
  const before = S.oldestId
  if (!S.activeChat || !before || S.allLoaded) return
  await pageBeside(`before=${before}`, ({ messages, count }) => {
    // Something else has moved the window's upper end.
    if (S.oldestId !== before) return
    if (count < PAGE) S.allLoaded = true
    const older = fresh(messages)
    if (!older.length) return
    S.oldestId = older[0]!.id
    S.messages = [...older, ...S.messages]
    holdPlace(() => drawStretch(0, older.length))
  })
}

/** Puts the next newer page under a stretch of the past; after the last one the thread goes on live. */
export async function loadNewer(): Promise<void> {
  const after = newestStoredId()
  if (!S.activeChat || !S.aroundMode || !after) return
  await pageBeside(`after=${after}`, ({ messages, more }) => {
    if (!S.aroundMode || newestStoredId() !== after) return
    const newer = fresh(messages)
    const last = newestStoredId(newer) || after
    if (!more) {
      newer.push(...inOrder(fresh(S.aroundLive ?? [])).filter(({ id }) => id > last))
      S.aroundMode = false
      S.aroundLive = []
    }
    const at = S.messages.findLastIndex(message => !isUnsent(message)) + 1
    S.messages = [...S.messages.slice(0, at), ...newer, ...S.messages.slice(at)]
    holdPlace(() => drawStretch(at, at + newer.length))
    noteEnd()
    syncJumpButton()
  })
}

/**
 * Moves the window to the messages around one of them; false when another window was asked for meanwhile.
 * When the server doesn't answer it throws, and the thread is as it was.
 */
export async function showAround(id: number): Promise<boolean> {
  const chat = S.activeChat!
  const current = newWindow()
  const startMax = newestStoredId()
  let page: Page
  try { page = await ask(chat.id, `around=${id}`) } catch (failure) {
    if (current()) throw failure
    return false
  }
  if (!current()) return false
  const { messages, more } = page
  const live = S.aroundMode ? S.aroundLive ?? [] : S.messages.filter(message => message.id > startMax)
  const last = newestStoredId(messages)
  const atEnd = more === false
  S.messages = [...messages, ...atEnd ? inOrder(live).filter(message => message.id > last) : [], ...stillUnsent(S.messages, messages)]
  S.oldestId = messages[0]?.id ?? null
  S.allLoaded = false
  S.aroundMode = !atEnd
  S.aroundLive = atEnd ? [] : live
  renderMessages({ hold: true })
  return true
}

/** Brings a message into view, from wherever it is in the chat; true when it can be seen. */
export async function jumpToMsg(id: number): Promise<boolean> {
  const drawn = (): boolean => !!document.getElementById(`msg-${id}`)
  if (drawn()) {
    gotoMsg(id)
    return true
  }
  if (!S.activeChat || id <= 0) return false
  try {
    if (!await showAround(id) || !drawn()) return false
  } catch (failure) {
    toast((failure as Error).message || 'پیام باز نشد')
    return false
  }
  gotoMsg(id, true)
  noteEnd()
  syncJumpButton()
  return true
}
