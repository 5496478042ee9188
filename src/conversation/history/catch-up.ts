// After each break of the link: what was missed comes in, first in the open chat, then in the latest others.
import type { Message } from '../types'
import { dropDeleted } from './deleted-meanwhile'
import { ask, confirmedByList, doubtAll, heldOf } from './device'
import { gapsShown, unreadCounted, view } from './shown'
import { rangeAt } from './known'
import { openAll, redraw } from './view'
import { isAtBottom, onScreen, topOnScreen } from '../place'
import type { Chat } from '../../chats/types'
import { app } from '../../core/app'
import type { ApiError } from '../../core/net/api'
import { S } from '../../core/state'

const FIRST_RETRY_MS = 500, LAST_RETRY_MS = 15_000
/** So many pages of a gap come by themselves; scrolling fetches the rest. */
const BRIDGE_PAGES = 6

let run = 0

/** The link has begun or ended: nobody knows what was missed. */
export function linkChanged(): void {
  doubtAll()
  // Without a link nothing comes that the list wouldn't know.
  if (S.socket?.connected) unreadCounted()
}

/** Brings the open chat up to date, however often that fails; `anew` even if the link says that nothing was missed. True when it is, false when the chat was left. */
export async function catchUp({ anew = false } = {}): Promise<boolean> {
  const mine = ++run, chat = S.activeChat
  const over = (): boolean => mine !== run || !chat || S.activeChat?.id !== chat.id
  if (!chat) return false
  const held = await heldOf(chat.id)
  if ((anew || held.live === undefined || held.live < (chat.last_message?.id ?? 0)) && !await untilAnswered(() => ask(chat.id), over)) return false
  for (let pages = 0; pages < BRIDGE_PAGES; pages++) {
    // What has just come may still be on its way to the screen.
    await redraw()
    const reading = topOnScreen(), gap = gapsShown().find(([, below]) => below >= reading)
    if (!gap) break
    if (!await untilAnswered(() => ask(chat.id, { after: gap[0] }), over)) return false
  }
  // An edit or a deletion may have been missed in what is being read further up.
  const stale = over() ? [] : onScreen().filter(id => !rangeAt(held.sure, id))
  if (stale.length) await ask(chat.id, { before: Math.max(...stale) + 1 }).catch(() => null)
  return !over()
}

async function untilAnswered(work: () => Promise<unknown>, over: () => boolean): Promise<boolean> {
  for (let wait = FIRST_RETRY_MS; !over(); wait = Math.min(2 * wait, LAST_RETRY_MS)) {
    try {
      await work()
      return !over()
    } catch { await new Promise(resolve => { setTimeout(resolve, wait) }) }
  }
  return false
}

/** Fetches what is missing at a gap that the reader has come to, from the side on which they are. */
export async function fillGap([above, below]: readonly [number, number]): Promise<void> {
  if (!view || filling.has(above)) return
  filling.add(above)
  try { await ask(view.chatId, topOnScreen() < below ? { after: above } : { before: below }) } catch { /* the line stays, and the next scrolling asks again */ } finally { filling.delete(above) }
}
const filling = new Set<number>()

const LATEST = 10, AGAIN_MS = 20_000
let looking = false, lookAgain: ReturnType<typeof setTimeout> | undefined
/** On which link the server was last asked what has been deleted. */
let compared: string | undefined

/** The list tells of news in chats that aren't open: what the device keeps of the latest ones is brought up to date, one by one. */
export async function lookAtLatest(chats: readonly Chat[]): Promise<void> {
  // What is on the screen may only count as read now.
  if (unreadCounted(chats) && S.activeChat && isAtBottom()) app.markRead()
  if (looking || !S.socket?.connected) return
  looking = true
  const link = S.socket.id
  let done = false
  try {
    for (const chat of chats.filter((one, at) => at < LATEST || app.isSecretChat(one))) {
      const newest = chat.last_message?.id
      if (chat.id === S.activeChat?.id) continue
      const { thread, live } = await heldOf(chat.id)
      // What a list from before a break names as newest says nothing of what was missed in it.
      if (S.socket?.id !== link) return
      // What waits unread must be here before the network goes again.
      if (!thread.list.length && (!chat.unread || chat.muted)) continue
      // Secret messages destroy themselves, so the newest one says nothing of those before it.
      if (app.isSecretChat(chat) ? live !== undefined : !newest || await confirmedByList(chat.id, newest)) continue
      findMention(chat, await openAll(chat.id, await ask(chat.id)))
    }
    if (compared !== link) await dropDeleted()
    compared = link
    done = true
  } catch (failure) {
    // A refusal stays one; a server in trouble doesn't.
    const { status = 500 } = failure as ApiError
    done = status < 500 && status !== 429
  } finally {
    looking = false
    clearTimeout(lookAgain)
    // On a quiet link no other list comes by itself, and that of a newer link may have found this round still running.
    if (!done) lookAgain = setTimeout(() => { if (S.socket?.connected) void app.refreshChats() }, AGAIN_MS)
  }
}

/** Of a sealed group the server can't know whom a message names; live ones are looked at as they come. */
function findMention(chat: Chat, messages: readonly Message[]): void {
  if (chat.type !== 'group' || !chat.unread) return
  const names = messages.find(({ id, sender_id, text }) => id > (chat.last_read_message_id ?? 0) && sender_id !== S.me?.id && app.mentionsMe(text))
  if (!names) return
  app.setMention(chat.id, names.id)
  app.patchChat(chat.id)
}
