// Moves in the chat's history: page by page under the reader's scrolling, or straight to one message.
import { fillGap } from './history/catch-up'
import { gapBeforeUnread, gapsShown } from './history/shown'
import { showMessage, showOlder } from './history/view'
import { syncJumpButton } from './jump-button'
import { noteEnd, readerMoves, threadBox } from './place'
import { gotoMsg } from './rows/scroll-to'
import { $$ } from '../core/dom'
import { tellFailure } from '../core/failures'
import { beginOpening, endOpening } from '../core/opening'
import { S } from '../core/state'

/** So near to a gap its messages are fetched. */
const NEAR_GAP_PX = 600
const AGAIN_MS = 3000

/** A chat that has just been opened gets what is missing by itself. */
const catchesUp = (box: Element): boolean => box.matches('.catches-up')

/** The thread whose next page is on its way. */
let older: HTMLElement | undefined
let awaited = 0

/** Shows that older messages are on their way. What comes from the device comes at once and needs no sign. */
async function withSign<T>(work: Promise<T>): Promise<T> {
  const box = threadBox()
  awaited++
  const sign = setTimeout(() => box?.classList.add('loads-older'), 150)
  try {
    return await work
  } finally {
    clearTimeout(sign)
    if (!--awaited) threadBox()?.classList.remove('loads-older')
  }
}

const JUMP = 'jump in the thread'
/** Whoever has gone on to the end isn't pulled away by a late answer. */
export function endJump(): void {
  endOpening(JUMP)
}

/** Has a message drawn that may be far up, and the unread ones after it if that is wanted, without moving the reader. */
export function fetchMessage(id: number, andUnread = false): Promise<boolean> {
  return withSign(showMessage(id, andUnread))
}

/** Puts the next older page on top. At the very top no scrolling asks again, so a page that failed is asked for again by itself. */
export async function loadOlder(): Promise<void> {
  const chat = S.activeChat
  const box = threadBox()
  if (!chat || !box || older === box || (catchesUp(box) && gapBeforeUnread())) return
  older = box
  let failed = false
  try {
    await withSign(showOlder())
  } catch {
    failed = true
  } finally {
    if (older === box) older = undefined
  }
  if (failed)
    setTimeout(() => {
      if (S.activeChat === chat && box.isConnected && box.scrollTop < NEAR_GAP_PX) void loadOlder()
    }, AGAIN_MS)
}

/** What is missing near the reader comes in. */
export function loadGaps(): void {
  const box = threadBox()
  if (!box || catchesUp(box) || !gapsShown().length) return
  const { top, bottom } = box.getBoundingClientRect()
  for (const line of $$('.gap-line', box)) {
    const at = line.getBoundingClientRect().top
    if (at > top - NEAR_GAP_PX && at < bottom + NEAR_GAP_PX)
      void fillGap(line.dataset.gap!.split(' ').map(Number) as [number, number])
  }
}

/** Brings a message into view, from wherever it is in the chat; true when it can be seen. */
export async function jumpToMsg(id: number): Promise<boolean> {
  const drawn = (): boolean => !!document.getElementById(`msg-${id}`)
  const jump = beginOpening(JUMP)
  readerMoves()
  if (drawn()) {
    gotoMsg(id)
    return true
  }
  if (!S.activeChat || id <= 0) return false
  try {
    if (!(await fetchMessage(id)) || !drawn() || jump.over) return false
  } catch (failure) {
    if (!jump.over) tellFailure(failure, 'پیام باز نشد')
    return false
  }
  gotoMsg(id, true)
  noteEnd()
  syncJumpButton()
  return true
}
