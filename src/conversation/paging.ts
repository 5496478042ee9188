// Moves in the chat's history: page by page under the reader's scrolling, or straight to one message.
import { fillGap } from './history/catch-up'
import { gapsShown } from './history/shown'
import { showMessage, showOlder } from './history/view'
import { syncJumpButton } from './jump-button'
import { noteEnd, threadBox } from './place'
import { gotoMsg } from './rows/scroll-to'
import { $$ } from '../core/dom'
import { tellFailure } from '../core/failures'
import { S } from '../core/state'

/** So near to a gap its messages are fetched. */
const NEAR_GAP_PX = 600
const AGAIN_MS = 3000

let older: Promise<unknown> | undefined

/** Puts the next older page on top. At the very top no scrolling asks again, so a page that failed is asked for again by itself. */
export async function loadOlder(): Promise<void> {
  const chat = S.activeChat, box = threadBox()
  if (older || !chat || !box) return
  // A page from the device comes at once and needs no sign of waiting.
  const spinner = setTimeout(() => box.classList.add('loads-older'), 150)
  let failed = false
  try { await (older = showOlder()) } catch { failed = true } finally {
    older = undefined
    clearTimeout(spinner)
    box.classList.remove('loads-older')
  }
  if (failed) setTimeout(() => { if (S.activeChat === chat && box.isConnected && box.scrollTop < NEAR_GAP_PX) void loadOlder() }, AGAIN_MS)
}

/** What is missing near the reader comes in. */
export function loadGaps(): void {
  const box = threadBox()
  if (!box || !gapsShown().length) return
  const { top, bottom } = box.getBoundingClientRect()
  for (const line of $$('.gap-line', box)) {
    const at = line.getBoundingClientRect().top
    if (at > top - NEAR_GAP_PX && at < bottom + NEAR_GAP_PX) void fillGap(line.dataset.gap!.split(' ').map(Number) as [number, number])
  }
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
    if (!await showMessage(id) || !drawn()) return false
  } catch (failure) {
    tellFailure(failure, 'پیام باز نشد')
    return false
  }
  gotoMsg(id, true)
  noteEnd()
  syncJumpButton()
  return true
}
