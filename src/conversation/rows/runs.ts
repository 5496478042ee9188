// Where a message stands among its neighbours: runs of one sender, and pictures sent together as an album.
import type { Message } from '../types'
import { dayKey } from '../../core/format'

/** The messages drawn right above and below, whatever they are. */
export interface Neighbours {
  above?: Message | undefined
  below?: Message | undefined
}
export type RunPlace = 'single' | 'first' | 'mid' | 'last'

const GRP_GAP_S = 300
const ALBUM_GAP_S = 30
const ALBUM_MAX = 10
const STANDS_ALONE = new Set(['call', 'service'])

const near = (a: Message, b: Message, seconds: number): boolean =>
  a.sender_id === b.sender_id &&
  Math.abs(a.created_at - b.created_at) <= seconds &&
  dayKey(a.created_at) === dayKey(b.created_at)

/** The lower message continues the upper one's run. */
function msgJoins(above?: Message, below?: Message): boolean {
  return (
    !!above &&
    !!below &&
    !STANDS_ALONE.has(above.type) &&
    !STANDS_ALONE.has(below.type) &&
    near(above, below, GRP_GAP_S)
  )
}

export function runPlace(message: Message, { above, below }: Neighbours): RunPlace {
  const up = msgJoins(above, message)
  const down = msgJoins(message, below)
  return up ? (down ? 'mid' : 'last') : down ? 'first' : 'single'
}

export function neighboursOf(messages: readonly Message[], at: number): Neighbours {
  return { above: messages[at - 1], below: messages[at + 1] }
}

/** Gives a drawn row its new place without drawing it again. */
export function setRunPlace(row: Element | null | undefined, place: RunPlace): void {
  row?.classList.remove('grp-single', 'grp-first', 'grp-mid', 'grp-last')
  row?.classList.add(`grp-${place}`)
}

/** A bare picture or video: whatever says more than itself stands alone. */
function albumable({
  type,
  view_ttl,
  reply_to,
  forward_from,
  story_id,
  pending,
  failed,
  warning,
  text,
  file_path,
}: Message): boolean {
  return (
    (type === 'image' || type === 'video') &&
    !view_ttl &&
    !reply_to &&
    !forward_from &&
    !story_id &&
    !(pending && (failed || warning)) &&
    !text?.trim() &&
    !/^\/(gifs|stickers)\//.test(file_path ?? '')
  )
}

export function albumJoins(above?: Message, below?: Message): boolean {
  return !!above && !!below && albumable(above) && albumable(below) && near(above, below, ALBUM_GAP_S)
}

/** How many messages from here form one album; 1 for none. */
export function albumRun(messages: readonly Message[], from: number, to: number = messages.length): number {
  let end = from + 1
  while (end < to && end - from < ALBUM_MAX && albumJoins(messages[end - 1], messages[end])) end++
  return end - from
}

export type Tile = 'full' | 'half' | 'third'

/** Rows of three, and the four or two that are left over in rows of two. */
export function albumSizes(count: number): Tile[] {
  if (count === 3) return ['full', 'half', 'half']
  const halves = count % 3 === 0 ? 0 : count % 3 === 1 ? 4 : 2
  return Array.from({ length: count }, (_, at) => (at < count - halves ? 'third' : 'half'))
}
