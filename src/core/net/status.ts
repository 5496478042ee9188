import { app } from '../app'
import { S } from '../state'
import { toast } from '../ui/toast'

// The radio says "online" behind a filtered name too, so requests decide: failures since the last one that reached the server.
let failures = 0
const listeners: ((offline: boolean) => void)[] = []

export function isOffline(): boolean {
  return !navigator.onLine || failures > 0
}

/** Calls back at every change, for the page's life. */
export function onNet(listener: (offline: boolean) => void): void {
  listeners.push(listener)
}

/** A request reached the server, whatever it answered. */
export function netOk(): void {
  if (!failures) return
  failures = 0
  tell()
  app.outboxFlush().catch(reason => console.warn('[net] outbox', reason))
}

/** A request never reached the server. One that merely took too long is none of these. */
export function netFail(): void {
  if (++failures === 1) tell()
}

let look = (): void => {
  /* nobody looks yet */
}
/** Who looks for another address hears of each request that stays without an answer. */
export function onSilence(listener: () => void): void {
  look = listener
}
export function netSilent(): void {
  look()
}

/** Asked first by whatever sets something up on the server: true, with a notice, while there is no network. One lost request isn't that. */
export function needNet(what?: string): boolean {
  if (!isOffline() || (navigator.onLine && S.socket?.connected)) return false
  toast(`📴 ${what || 'این کار'} به اینترنت نیاز دارد`)
  return true
}

function tell(): void {
  const offline = isOffline()
  document.body.classList.toggle('is-offline', offline)
  for (const listener of listeners) {
    try {
      listener(offline)
    } catch (reason) {
      console.error('[net]', reason)
    }
  }
}

// The platform's own notices, for the page's life.
addEventListener('online', () => {
  failures = 0
  tell()
})
addEventListener('offline', tell)
