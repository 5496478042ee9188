// Loads the newest page of the open chat: at its opening, on the way back from the past, and after time without the link.
import type { Message } from './types'
import { copiedTail, living, rememberTail } from './copies'
import { syncJumpButton, setScrollBadge } from './jump-button'
import { mergeNewest, PAGE, upToDate, type NewestPage } from './merge'
import { loadPins } from './pins'
import { isAtBottom, rowsBox, scrollToBottom } from './place'
import { markRead, unreadUntil } from './read-receipts'
import { patchThread, renderMessages } from './thread'
import { newestStoredId, newWindow, sameWindow } from './window'
import { app } from '../core/app'
import { nodes } from '../core/markup'
import { api } from '../core/net/api'
import { threadPut } from '../core/net/copies'
import { S } from '../core/state'
import { offlineEmpty } from '../core/ui/states'

/** A little more than where the thread counts as ended: what arrived meanwhile has pushed the reader up. */
const NEAR_END_PX = 160

/** The window on screen came from the device's copy. */
let wasCopied = false

/**
 * Loads the newest page into the thread; it never fails. `refresh` is for a thread that is on screen already:
 * it changes what has changed and keeps what the reader has scrolled through. True when the reader is at the end.
 */
export async function loadMessages({ refresh = false }: { refresh?: boolean } = {}): Promise<boolean> {
  const chat = S.activeChat
  if (!chat) return false
  const current = refresh ? sameWindow() : newWindow()
  const startMax = newestStoredId()
  const page = await askNewest(chat.id)
    ?? (refresh && startMax ? null : { messages: await copiedTail(chat.id), copied: true })
  if (!page || !current()) return false
  if (page.copied && !page.messages.length) {
    if (!startMax) showNothingStored()
    return false
  }
  await app.e2eeDecryptMessages(page.messages)
  await dropLanded(page.messages)
  if (!current()) return false

  // Asked only now: the reader may have moved while the answer was on its way.
  const following = !S.aroundMode && isAtBottom(NEAR_END_PX)
  const before = S.messages
  page.messages = upToDate(living(page.messages), before)
  Object.assign(S, mergeNewest(S, page, { startMax, catchUp: refresh, hold: !following, wasCopied }))
  if (!S.aroundMode) wasCopied = !!page.copied
  rememberTail(chat.id, page.messages)
  if (!refresh || !patchThread(before)) renderMessages({ hold: refresh && !following })
  syncJumpButton()
  return following
}

async function askNewest(chatId: number): Promise<NewestPage | null> {
  try {
    const { messages } = await api<{ messages: Message[] }>(`/chats/${chatId}/messages`)
    // A copy of its own, because these records are about to be opened: what is sealed stays sealed on the device.
    void threadPut(chatId, structuredClone(messages))
    return { messages, full: messages.length >= PAGE }
  } catch { return null /* the device's copy stands in */ }
}

/** The server has them, so they wait no longer: only its answer to the send got lost. */
async function dropLanded(messages: readonly Message[]): Promise<void> {
  const landed = new Set(messages.map(message => message.client_id))
  for (const { cid } of await app.outboxAll()) if (landed.has(cid)) await app.outboxDrop(cid)
}

function showNothingStored(): void {
  Object.assign(S, { messages: [...S.aroundLive ?? [], ...S.messages], allLoaded: true, aroundMode: false, aroundLive: [] })
  if (S.messages.length) renderMessages()
  else rowsBox()?.replaceChildren(nodes(offlineEmpty('پیام‌های این گفتگو هنوز ذخیره نشده‌اند')))
}

/** From a stretch of the past back to the newest messages. */
export async function jumpToLatest(): Promise<void> {
  const chat = S.activeChat
  await loadMessages()
  if (!chat || S.activeChat?.id !== chat.id || S.aroundMode) return
  scrollToBottom(true)
  markRead()
  setScrollBadge(0)
}

/** Brings the open thread up to date after time without the link, or behind other windows. */
export async function reloadActiveChat(): Promise<void> {
  if (S.activeChat) void loadPins(S.activeChat)
  if (!await unreadUntil(loadMessages({ refresh: true }))) return
  scrollToBottom(true)
  markRead()
}
