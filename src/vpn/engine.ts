// The shell's tunnel engine: whether there is one, of which generation, and what it says. Each question holds the page until it is answered.
import { NATIVE, shell, shellJson, shellOffers } from '../core/shell'
import { vpnNormalize, type TunnelState } from './phases'

const ASK_AGAIN_MS = 5000
const DIAGNOSIS_MS = 120_000

/** What the engine tells of itself for support. */
export interface EngineDiag {
  core?: boolean
  xray?: string
  tun?: boolean
  geo?: boolean
  /** The person has allowed the VPN. */
  consent?: boolean
  consentError?: string
  abi?: string
  /** Android's API level. */
  sdk?: number
}

let found = false
let askedAt = -Infinity

/** An engine may show up later; once found it stays. */
export function supported(): boolean {
  if (!found && Date.now() - askedAt > ASK_AGAIN_MS) {
    found = NATIVE && shell('vpnSupported') === true
    askedAt = Date.now()
  }
  return found
}

let newer: boolean | undefined

/** Whether this is the newer engine, which measures, chooses and changes servers by itself. */
export function engine2(): boolean {
  if (newer === undefined && supported()) {
    newer =
      Number(shellJson<{ engine?: number }>('vpnCaps')?.engine) >= 2 &&
      shellOffers('vpnStart2') &&
      shellOffers('vpnState2')
  }
  return newer ?? false
}

export function engineState(): TunnelState {
  return vpnNormalize(supported() && shellJson(engine2() ? 'vpnState2' : 'vpnState'), engine2() ? 2 : 1)
}

let diagnosis: EngineDiag | null = null
let diagnosedAt = 0

export function diag(fresh = false): EngineDiag | null {
  if (fresh || !diagnosis || Date.now() - diagnosedAt >= DIAGNOSIS_MS) {
    diagnosis = NATIVE ? (shellJson<EngineDiag>('vpnDiag') ?? null) : null
    diagnosedAt = Date.now()
  }
  return diagnosis
}
