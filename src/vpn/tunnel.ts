// What the page knows of the tunnel: the engine's own word, and over it what only the page can know yet.
import { deviceMemory } from '../core/device'
import { once } from '../core/once'
import { diag, engine2, engineState, supported } from './engine'
import type { Phase, TunnelState } from './phases'

const POLL_MS = 1000
const IDLE_TICKS = 30
/** How long a reading of the engine's state is used again: one repaint asks for it many times. */
const KEPT_MS = 250
const FAILURE_MS = 60_000
const GOING_DOWN_MS = 3000
const CONSENT_MS = 45_000
const DECLINED_MS = 4000
const NO_CONSENT = 'پنجرهٔ «اجازهٔ VPN» باز نشد. از تنظیماتِ گوشی → VPN، اجازهٔ Vesk را بده و دوباره امتحان کن.'
const SPLIT = 'vesk_split_ir'

/** A phase that the page vouches for while the engine has nothing to report yet. */
interface Cover {
  phase: Phase
  until: number
  step?: string
  done?: number
  total?: number
  consent?: boolean
}

let cover: Cover | null = null
/** The engine may still show the failure of an earlier attempt. */
let errorBefore = ''
/** A failure that the page found by itself. */
let failure: { message: string; at: number } | null = null
/** Until then a tunnel that was told to stop counts as stopped. */
let goingDownUntil = 0
/** When Android was left asking the person. */
let consentAskedAt = 0

let shown: TunnelState | undefined
let readAt = -Infinity

export function read(fresh = false): TunnelState {
  if (!fresh && shown && Date.now() - readAt < KEPT_MS) return shown
  shown = asShown(engineState())
  readAt = Date.now()
  if (supported()) signal(shown.phase)
  return shown
}

function asShown(reported: TunnelState): TunnelState {
  const now = Date.now()
  const engine: TunnelState =
    reported.state && now < goingDownUntil
      ? { ...reported, phase: 'idle', state: '', up: 0, down: 0, label: '', country: '' }
      : reported
  const newError = engine.error && engine.error !== errorBefore
  if (cover && (now > cover.until || engine.state || (engine.phase === 'error' && newError))) cover = null
  if (cover) {
    const { phase, step = '', done = 0, total = 0, consent = false } = cover
    return { ...engine, phase, state: 'connecting', error: '', step, done, total, consent }
  }
  if (failure && now - failure.at > FAILURE_MS) failure = null
  return failure && !engine.state && !newError ? { ...engine, phase: 'error', error: failure.message } : engine
}

/** Styles and the connection strip follow the phase on the page's root. */
function signal(phase: Phase): void {
  const root = document.documentElement.dataset
  const before = root.vpn
  if (before === phase) return
  root.vpn = phase
  if (!before) return
  root.vpnAt = String(Date.now())
  document.dispatchEvent(new Event('vesk:vpn'))
}

const listeners = new Set<(now: TunnelState) => void>()
let lastSeen = ''
let poll: ReturnType<typeof setInterval> | undefined
let idleTicks = 0

/** Tells the listener at once, and then on every change that a screen shows. */
export function watch(listener: (now: TunnelState) => void): () => void {
  listeners.add(listener)
  keepPolling()
  tell(listener, read())
  return () => {
    listeners.delete(listener)
    if (!listeners.size) stopPolling()
  }
}

function tell(listener: (now: TunnelState) => void, now: TunnelState): void {
  try {
    listener(now)
  } catch (reason) {
    console.warn('[vpn] listener', reason)
  }
}

function keepPolling(): void {
  once('tunnel', () => {
    document.addEventListener('visibilitychange', back)
    document.addEventListener('resume', back)
  })
  idleTicks = 0
  if (!poll && supported()) poll = setInterval(tick, POLL_MS)
}

function stopPolling(): void {
  clearInterval(poll)
  poll = undefined
}

function tick(): void {
  if (document.hidden) return
  const now = read(true)
  if (consentAskedAt) followConsent(now)
  const { phase, error, step, done, total, label, country, up, down, splitIran, consent } = now
  const seen = [phase, error, step, done, total, label, country, up, down, splitIran, consent].join('|')
  if (seen !== lastSeen) {
    lastSeen = seen
    for (const listener of listeners) tell(listener, now)
  }
  if (now.state || cover || consentAskedAt) idleTicks = 0
  else if (++idleTicks > IDLE_TICKS) stopPolling()
}

/** Back on the page. Android's question is gone then, so without a tunnel soon it was declined. */
function back(): void {
  if (document.hidden) return
  if (cover?.consent) cover.until = Math.min(cover.until, Date.now() + DECLINED_MS)
  if (!listeners.size) return
  keepPolling()
  tick()
}

function followConsent({ state, consent }: TunnelState): void {
  const agreed = state && !consent
  if (!agreed && Date.now() - consentAskedAt <= CONSENT_MS) return
  consentAskedAt = 0
  if (agreed) return
  const told = diag(true)
  if (told?.consent) return
  failure = { message: told?.consentError ? `اجازهٔ VPN باز نشد: ${told.consentError}` : NO_CONSENT, at: Date.now() }
}

// The steps of connecting and disconnecting.

/** A new attempt or a stop: what was said of the last one counts no more. */
export function startAfresh(): void {
  consentAskedAt = 0
  failure = cover = null
  errorBefore = engineState().error
}

/** Shows a phase until the engine takes over, at most so long. */
export function coverWith(phase: Phase, ms: number, more: Omit<Cover, 'phase' | 'until'> = {}): void {
  cover = { phase, until: Date.now() + ms, ...more }
  look()
}

export function showMeasured(done: number): void {
  if (cover) cover.done = done
  look()
}

export function showFailure(message: string): void {
  cover = null
  failure = { message, at: Date.now() }
  look()
}

export function waitForConsent(): void {
  consentAskedAt = Date.now()
  coverWith('connecting', CONSENT_MS, { consent: true })
}

/** The tunnel takes a moment to go down, and nobody should see that as a tunnel. */
export function goingDown(): void {
  goingDownUntil = Date.now() + GOING_DOWN_MS
  readAt = -Infinity
  setTimeout(look)
}

/** From here on what the engine reports is the new tunnel. */
export function comingUp(): void {
  goingDownUntil = 0
}

function look(): void {
  readAt = -Infinity
  keepPolling()
  tick()
}

export function splitIran(): boolean {
  return deviceMemory.get(SPLIT) !== '0'
}

export function keepSplit(on: boolean): void {
  deviceMemory.set(SPLIT, on ? '1' : '0')
  readAt = -Infinity
}

let lastServer = ''
/** The older engine doesn't know its server's name. */
export function nameServer(name: string): void {
  lastServer = name
}
/** The configuration that carries the tunnel. */
export function server(): string {
  return engine2() ? (shown?.label ?? '') : lastServer
}
