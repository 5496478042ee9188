// What a finger on the round button means while it records, for sound and for video.

/** A held press of the round button, as the recorders get it. */
export interface Press {
  /** Where the finger went down, in the window. */
  x: number
  y: number
  pid?: number
  /** The row is laid out right to left. */
  rtl: boolean
  isPressing(): boolean
  /** The recording has ended, or there is none: the button shows its own face again. */
  onEnd(): void
  /** Started without a finger that could be lifted. */
  handsFree?: boolean
  video?: boolean
}

/** How far a finger slides to cancel and to lock. */
const REC_CANCEL_PX = 90
const REC_LOCK_PX = 70
/** Anything shorter was a slip of the finger. */
export const REC_MIN_S = 0.7

export interface Slide {
  /** How near the finger is to cancelling and to locking, 0 to 1. */
  cancel: number
  lock: number
  cancelling: boolean
  locked: boolean
}

/** `dx` counts to the right, `dy` upwards. Towards the row's start cancels and wins over up, which locks. */
export function recSlide(dx: number, dy: number, rtl: boolean): Slide {
  const toStart = Math.max(0, rtl ? dx : -dx)
  const up = Math.max(0, dy)
  const cancelling = toStart >= REC_CANCEL_PX
  return {
    cancel: Math.min(1, toStart / REC_CANCEL_PX),
    cancelling,
    lock: cancelling ? 0 : Math.min(1, up / REC_LOCK_PX),
    locked: !cancelling && up >= REC_LOCK_PX,
  }
}

/** What the end of a touch does. One that the system took away never sends. */
export function recRelease({
  locked,
  elapsed,
  system,
}: {
  locked: boolean
  elapsed: number
  system: boolean
}): 'keep' | 'lock' | 'discard' | 'send' {
  if (locked) return 'keep'
  if (system) return 'lock'
  return elapsed < REC_MIN_S ? 'discard' : 'send'
}

/** The loudest of each stretch, so that short words stay visible in few bars. */
export function resampleWf(samples: readonly number[], bars = 36): number[] {
  if (samples.length <= bars) return [...samples]
  const per = samples.length / bars
  return Array.from({ length: bars }, (_, at) =>
    Math.max(...samples.slice(Math.floor(at * per), Math.floor((at + 1) * per) + 1)),
  )
}
