// The open story maker, which its files share.
import type { StoryStroke } from './strokes'
import type { StoryElement } from '../types'

export interface Maker {
  /** `#storyCreator`. It wears `drawing` while the pen is the tool. */
  readonly root: HTMLElement
  readonly frame: HTMLElement
  /** Without a file the story is a coloured ground. */
  readonly file: File | undefined
  readonly ground: 'photo' | 'video' | 'colour'
  /** Later ones lie over earlier ones. */
  readonly els: StoryElement[]
  readonly strokes: StoryStroke[]
  /** Places in `STORY_BGS` and `STORY_FILTERS`. */
  bg: number
  filter: number
  fit: 'cover' | 'contain'
  /** To be called after every change of `els`. */
  drawEls(): void
  /** Says something for a moment, in the middle of the frame. */
  flash(words: string): void
  close(): void
}

const ROWS = [0.5, 0.3, 0.68, 0.2, 0.8, 0.4, 0.6]

/** Where a new element lies: in the first row that is free. */
export function spot(els: readonly StoryElement[]): { x: number; y: number; s: number; r: number } {
  return { x: 0.5, y: ROWS.find(row => els.every(({ y }) => Math.abs(y - row) > 0.08)) ?? 0.5, s: 1, r: 0 }
}
