// Where the reader is in the thread, and how that place stays under their eyes while the thread changes around it.
import { $, reducedMotion } from '../core/dom'

const END_PX = 120
/** So near to the top the next page is shown. */
export const OLDER_PX = 400
/** Gliding over more screens than these takes too long and loads every picture on the way. */
const GLIDE_SCREENS = 3
/** So long after its last movement the thread is at rest. */
const REST_MS = 150

export function threadBox(): HTMLElement | null {
  return $('#messages')
}
export function rowsBox(): HTMLElement | null {
  return $('#messages > .thread-rows')
}

function toEnd(box: HTMLElement): number {
  return box.scrollHeight - box.scrollTop - box.clientHeight
}

/** True as well when no thread is shown. */
export function isAtBottom(within: number = END_PX): boolean {
  const box = threadBox()
  return !box || toEnd(box) < within
}

export function mayGlide(box: Element, distance: number): boolean {
  return !reducedMotion() && Math.abs(distance) <= GLIDE_SCREENS * box.clientHeight
}

let following = false

/** The reader was at the chat's end when the thread last moved: there they stay when its sizes change. */
export function noteEnd(): void {
  following = isAtBottom()
}

export function scrollToBottom(instant = false): void {
  const box = threadBox()
  if (!box) return
  following = true
  box.scrollTo({ top: box.scrollHeight, behavior: !instant && mayGlide(box, toEnd(box)) ? 'smooth' : 'instant' })
}

/** Where the chat was opened: brings the thread back there, false when that isn't drawn. Nothing once the reader has moved. */
let opened: (() => boolean) | undefined
let offset = 0
let extent = 0
let movedAt = 0

/** Until the reader does something the thread stays at this place, whatever comes in or gets its size around it. Tells whether it still does. */
export function stayAt(place: () => boolean): () => boolean {
  opened = place
  return () => opened === place
}
export function readerMoves(): void {
  opened = undefined
}

/** After its sizes have changed. */
export function keepPlace(): void {
  const box = threadBox()
  if (!box) return
  if (opened?.()) noteEnd()
  else if (following) scrollToBottom(true)
  // While it moves nobody reads, and this would stop it.
  else if (performance.now() - movedAt > REST_MS) bringBack(box, read)
  offset = box.scrollTop
  extent = box.scrollHeight
  noteRead(box)
}

/** A scroll that no size explains is the reader's, by whatever means they scroll. */
export function noteScroll(box: HTMLElement): void {
  if (Math.abs(box.scrollTop - offset) > 1) {
    movedAt = performance.now()
    if (box.scrollHeight === extent) readerMoves()
  }
  noteRead(box)
}

/** Rows, and how far below the thread's upper edge they stand. */
type Places = readonly [id: string, top: number][]

/** What is being read, in browsers that don't hold it by themselves when something above it gets another size. */
let read: Places = []
function noteRead(box: HTMLElement): void {
  if (!CSS.supports('overflow-anchor: auto')) read = firstOnScreen(box)
}

/** More than one of them, for some may go with a change. */
function firstOnScreen(box: HTMLElement): Places {
  const { top, bottom } = box.getBoundingClientRect()
  const rows: [string, number][] = []
  for (let block = blockAt(top); block && rows.length < 3; block = nextBlock(block)) {
    const row = block.matches('.album') ? block.firstElementChild! : block
    const at = row.getBoundingClientRect().top
    if (at > bottom) break
    if (row.id.startsWith('msg-')) rows.push([row.id, at - top])
  }
  return rows
}

/** False when none of them is drawn any more. */
function bringBack(box: HTMLElement, rows: Places): boolean {
  const [id, at] = rows.find(([one]) => document.getElementById(one)) ?? []
  if (!id) return false
  const moved = document.getElementById(id)!.getBoundingClientRect().top - box.getBoundingClientRect().top - at!
  // Even a scroll by nothing would stop whoever glides to a message.
  if (moved) box.scrollTop += moved
  return true
}

/** The first of the elements, lying one below the other, that reaches below `top`: found by halving. */
function firstBelow(top: number, elements: HTMLCollection): Element | undefined {
  let from = 0
  let to = elements.length
  while (from < to) {
    const middle = (from + to) >> 1
    if (elements[middle]!.getBoundingClientRect().bottom > top) to = middle
    else from = middle + 1
  }
  return elements[from]
}

/** The row, album or line at this height of the window. */
export function blockAt(top: number): Element | undefined {
  const rows = rowsBox()
  const stretch = rows && firstBelow(top, rows.children)
  return stretch ? firstBelow(top, stretch.children) : undefined
}

export function nextBlock(block: Element): Element | undefined {
  return block.nextElementSibling ?? block.parentElement?.nextElementSibling?.firstElementChild ?? undefined
}

/** Changes the thread and leaves the message that is being read exactly where it is on the screen. */
export function holdPlace(change: () => void): void {
  const box = threadBox()
  if (!box) return change()
  const before = box.scrollTop
  const rows = firstOnScreen(box)
  change()
  if (!bringBack(box, rows)) box.scrollTop = before
}

/** The message that a block of the thread holds, of an album the first; NaN for a line between messages. */
export function messageIdIn(block: Element | undefined): number {
  return Number((block?.matches('.album') ? block.firstElementChild : block)?.id.slice('msg-'.length))
}

/** The stored messages that can be seen, from the top. */
export function onScreen(): number[] {
  const box = threadBox()
  const ids: number[] = []
  if (!box) return ids
  const { top, bottom } = box.getBoundingClientRect()
  for (let block = blockAt(top); block && block.getBoundingClientRect().top < bottom; block = nextBlock(block)) {
    const id = messageIdIn(block)
    if (id > 0) ids.push(id)
  }
  return ids
}

/** The topmost message that can be seen; 0 when there is none. */
export function topOnScreen(): number {
  return onScreen()[0] ?? 0
}
