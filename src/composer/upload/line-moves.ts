// Tells whoever waits in a chat's line to look again. Nobody watches it: what leaves says so. Should that ever get lost,
// the link's next return and the user's own do the same.
import { app } from '../../core/app'

let tell: () => void, next: Promise<void>

/** Something that a file waits for may be over. */
export function filesLook(): void {
  const before = tell
  next = new Promise(resolve => {
    tell = resolve
  })
  before?.()
}
filesLook()

/** A file is up, gone or stuck: texts may go too. */
export function lineMoved(): void {
  filesLook()
  void app.outboxFlush()
}

/** Settles with the next look. */
export function nextMove(): Promise<void> {
  return next
}
