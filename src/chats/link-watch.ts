// A link can be dead and still look alive. The platform would take most of a minute to notice.
import type { RealtimeLink } from './types'

const LOOK_MS = 2500
/** After such a silence the server is asked for a word … */
const QUIET_MS = 10_000
/** … and without one the link is given up. A new connection may get through. */
const ANSWER_MS = 10_000

let heardAt = 0
export function heardSince(time: number): boolean { return heardAt > time }

let looking: ReturnType<typeof setInterval> | undefined

/** From each connection to its end. Nobody looks at a hidden page, so it may sleep. */
export function watchLink(link: RealtimeLink): void {
  clearInterval(looking)
  const { engine } = link.io
  let askedAt = 0, lookedAt = heardAt = Date.now()
  engine.on('packet', () => { heardAt = Date.now() })
  looking = setInterval(() => {
    const now = Date.now()
    // What came while the page slept may not have been read yet.
    const slept = now - lookedAt > 2 * LOOK_MS
    lookedAt = now
    if (document.hidden || heardSince(now - QUIET_MS)) return
    if (slept || heardSince(askedAt)) {
      askedAt = now
      // Every server answers whoever wants to join a channel that it hasn't got.
      engine.send('0/alive,')
    } else if (now - askedAt >= ANSWER_MS) giveUpLink(link)
  }, LOOK_MS)
}

export function unwatchLink(): void { clearInterval(looking) }

/** As when the server's knock fails to come; `close()` would first wait for what a dead link never sends off. */
export function giveUpLink(link: RealtimeLink): void {
  (link.io.engine as unknown as { _onClose: (reason: string) => void })._onClose('ping timeout')
}
