// The viewer on screen, as its own files know it.
import type { Viewer } from '../types'

/** A turn from one person to another, under a finger or by itself. */
export interface Turn {
  /** 1 towards the next person, -1 towards the one before. */
  way: 1 | -1
  /** Drawn ahead; nobody past the ends of the list. */
  next: { page: HTMLElement; gi: number; idx: number } | null
  /** How wide a face of the cube is, in pixels. */
  width: number
  /** 0 to 1. */
  part: number
}

export interface Playing extends Viewer {
  closed: boolean
  /** Counts what was shown: whatever waited for an earlier story compares it and stops. */
  token: number
  soundOn: boolean
  /** The hint that the sound is off was shown. */
  hinted: boolean
  bar: Animation | null
  /** Ends the wait for a picture or a video that doesn't come. */
  patience: ReturnType<typeof setInterval> | undefined

  // What else holds the story, beside `userPaused`.
  /** A finger lies on it. */
  held: boolean
  /** An answer was written since the story came, and its reader hasn't let it go on. */
  wrote: boolean
  /** The focus is led from button to button without a finger or a mouse, and the story wasn't told to go on beneath it. */
  led: boolean
  /** A finger is pulling the story up or down. */
  dragging: boolean
  loading: boolean
  turn: Turn | null

  /** Shows the story at `idx`; past the ends of a person's stories it goes on to the next person, or back. */
  show(): void
  step(by: 1 | -1): void
}
