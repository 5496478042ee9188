// Where the part to cut out lies, in fractions of the picture as it is shown.
import type { Box } from './image-work'

const LEAST = 0.12

/** What the finger holds: a corner, or the whole box. */
export interface Grip {
  left?: boolean
  top?: boolean
  corner: boolean
}

const within = (value: number, least: number, most: number): number => Math.min(most, Math.max(least, value))

/** The box after a drag by `dx` and `dy` from where it began. `aspect` is its width by height in these fractions; 0 for any. */
export function dragBox({ x, y, w, h }: Box, { left, top, corner }: Grip, dx: number, dy: number, aspect = 0): Box {
  if (!corner) return { x: within(x + dx, 0, 1 - w), y: within(y + dy, 0, 1 - h), w, h }
  // The opposite corner stays where it is.
  const right = x + w
  const bottom = y + h
  const roomX = left ? right : 1 - x
  const roomY = top ? bottom : 1 - y
  let width = within(left ? w - dx : w + dx, LEAST, roomX)
  let height = within(top ? h - dy : h + dy, LEAST, roomY)
  if (aspect) {
    height = Math.min(width / aspect, roomY)
    width = height * aspect
  }
  return { x: left ? right - width : x, y: top ? bottom - height : y, w: width, h: height }
}
