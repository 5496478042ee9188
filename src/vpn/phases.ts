// One vocabulary for what both of the shell's tunnel engines report.

const VPN_PHASES = [
  'idle',
  'measuring',
  'connecting',
  'connected',
  'switching',
  'searching',
  'weak',
  'offline',
  'error',
] as const
export type Phase = (typeof VPN_PHASES)[number]
/** Empty without a tunnel. */
export type UpState = '' | 'connecting' | 'connected'

export interface TunnelState {
  engine: 1 | 2
  phase: Phase
  state: UpState
  /** While measuring: "ping" or "download". */
  step: string
  done: number
  total: number
  /** The configuration that carries the tunnel. */
  label: string
  /** Where its traffic comes out, as an ISO code. */
  country: string
  error: string
  /** Bytes sent and received by this tunnel. */
  up: number
  down: number
  /** Iran's sites bypass the tunnel. */
  splitIran: boolean
  /** Android is asking the person. */
  consent: boolean
  core: string
  since?: number
  alive?: number
  tested?: number
  txBytes?: number
  rxBytes?: number
  ping?: number
}

const UP: Partial<Record<string, UpState>> = {
  connected: 'connected',
  weak: 'connected',
  switching: 'connected',
  measuring: 'connecting',
  connecting: 'connecting',
  searching: 'connecting',
  offline: 'connecting',
}

/** Whether a tunnel is up, in the older engine's words. */
export function vpnLegacyState(phase: string): UpState {
  return UP[phase] ?? ''
}

const isPhase = (word: string): word is Phase => (VPN_PHASES as readonly string[]).includes(word)
const text = (value: unknown): string => (typeof value === 'string' ? value : '')
const amount = (value: unknown): number => (Number.isFinite(Number(value)) ? Math.max(0, Number(value)) : 0)

/** Reads an engine's report, in which anything may be missing. */
export function vpnNormalize(raw: unknown, engine: 1 | 2): TunnelState {
  const report = (raw && typeof raw === 'object' ? raw : {}) as Record<string, unknown>
  const shared = { label: text(report.label), country: text(report.country), error: text(report.error) }
  return engine === 2 ? fromEngine2(report, shared) : fromEngine1(report, shared)
}

type Shared = Pick<TunnelState, 'label' | 'country' | 'error'>

function fromEngine2(report: Record<string, unknown>, shared: Shared): TunnelState {
  const word = text(report.state)
  const phase = isPhase(word) ? word : word ? 'connecting' : 'idle'
  const active = (report.active ?? {}) as Record<string, unknown>
  const { since, alive, tested, tx, rx } = report as Partial<Record<string, number>>
  return {
    ...shared,
    engine: 2,
    phase,
    state: vpnLegacyState(phase),
    step: text(report.step),
    done: amount(report.done),
    total: amount(report.total),
    label: text(active.label),
    core: text(active.core),
    up: amount(tx),
    down: amount(rx),
    splitIran: report.splitIran !== false,
    consent: false,
    since,
    alive,
    tested,
    txBytes: tx,
    rxBytes: rx,
    ping: -1,
  }
}

function fromEngine1(report: Record<string, unknown>, shared: Shared): TunnelState {
  const state = report.state === 'connected' || report.state === 'connecting' ? report.state : ''
  return {
    ...report,
    ...shared,
    engine: 1,
    phase: state || (shared.error ? 'error' : 'idle'),
    state,
    step: '',
    done: 0,
    total: 0,
    up: amount(report.txBytes),
    down: amount(report.rxBytes),
    splitIran: true,
    consent: !!report.consent,
    core: 'xray',
  }
}
