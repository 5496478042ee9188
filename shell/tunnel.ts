// Both tunnel engines of the phone. A tunnel outlives the page, and what it reports follows from the clock alone.
import type { ShellBridge } from '../src/core/shell'
import { askConsent } from './consent-dialog'
import { coreRefuses } from './core-check'

const KEY = 'shell-sim-tunnel'
const PING_MS = 150
const DOWNLOAD_MS = 600
const DIAL_MS = 800
const GOING_DOWN_MS = 900
const RECEIVED_A_SECOND = 190_000
const SENT_A_SECOND = 24_000

interface Job {
  links: string[]
  splitIran: boolean
  probeHost: string
  label: string
  light: boolean
  refresh?: { url: string; token: string; everyMin: number }
}
interface Run {
  startedAt: number
  stoppedAt?: number
  servers: string[]
  light?: boolean
}

const stored = JSON.parse(localStorage.getItem(KEY) ?? '{}') as object
const phone = {
  /** 0 is a shell without one. The page asks once, so a change counts from the next load. */
  engine: 2 as 0 | 1 | 2,
  consent: false,
  splitIran: true,
  /** The last list that the page handed over: a start without links takes it. */
  links: [] as string[],
  run: null as Run | null,
  job: null as Job | null,
  error: '',
  /** Holds a running tunnel in this phase. */
  held: '',
  /** What the next start and the core answer. */
  refusal: '',
  coreSays: '',
  /** Servers that don't answer, by their addresses. */
  dead: [] as string[],
  ...stored,
}

function change(values: Partial<typeof phone>): void {
  Object.assign(phone, values)
  localStorage.setItem(KEY, JSON.stringify(phone))
}

function begin(run: Omit<Run, 'startedAt'>): string {
  if (phone.refusal) {
    const { refusal } = phone
    change({ refusal: '' })
    return refusal
  }
  const go = (): void => change({ run: { ...run, startedAt: Date.now() }, error: '' })
  if (phone.consent) {
    go()
    return ''
  }
  askConsent(() => {
    change({ consent: true })
    go()
  })
  return 'consent'
}

/** The tunnel with its age in ms; none once it has gone down. */
function running(): { run: Run; age: number } | undefined {
  const { run } = phone
  if (!run || Date.now() > (run.stoppedAt ?? Infinity) + GOING_DOWN_MS) return undefined
  return { run, age: Date.now() - run.startedAt }
}

function nameOf(link = ''): string {
  if (!link.startsWith('vmess://')) return decodeURIComponent(link.split('#')[1] ?? '')
  const record = Uint8Array.from(atob(link.slice('vmess://'.length)), sign => sign.charCodeAt(0))
  return (JSON.parse(new TextDecoder().decode(record)) as { ps?: string }).ps ?? ''
}

/** From the flag in a server's name. */
function countryOf(name: string): string {
  const letters = Array.from(name, sign => sign.codePointAt(0)! - 0x1f1e6).filter(letter => letter >= 0 && letter < 26)
  return letters.length < 2 ? 'DE' : String.fromCharCode(...letters.slice(0, 2).map(letter => letter + 65))
}

function traffic(connectedFor: number): { tx: number; rx: number } {
  const seconds = Math.max(0, connectedFor) / 1000
  return { tx: Math.floor(seconds * SENT_A_SECOND), rx: Math.floor(seconds * RECEIVED_A_SECOND) }
}

/** Measures by itself, then dials. */
function state2(): object {
  const now = running()
  const { splitIran, error, held } = phone
  if (!now) return { state: error ? 'error' : '', error, splitIran }
  const {
    run: { servers, light },
    age,
  } = now
  const total = servers.length
  const best = Math.min(3, total)
  const pinged = total * PING_MS
  const loaded = pinged + (light ? 0 : DOWNLOAD_MS)
  const dialled = loaded + DIAL_MS
  const measuring = (step: string, done: number, of: number): object => ({
    state: 'measuring',
    step,
    done: Math.min(of, Math.floor(done)),
    total: of,
    splitIran,
  })
  if (held === 'measuring' || (!held && age < pinged)) return measuring('ping', age / PING_MS, total)
  if (!held && age < loaded) return measuring('download', ((age - pinged) / DOWNLOAD_MS) * best, best)
  const label = nameOf(servers[0])
  return {
    state: held || (age < dialled ? 'connecting' : 'connected'),
    splitIran,
    active: { label, core: 'xray' },
    country: age < dialled ? '' : countryOf(label),
    since: Math.floor((now.run.startedAt + dialled) / 1000),
    alive: total,
    tested: total,
    ...traffic(age - dialled),
  }
}

/** Only dials: the page has measured. */
function state1(): object {
  const now = running()
  if (!now) return { state: '', error: phone.error }
  const { tx, rx } = traffic(now.age - DIAL_MS)
  const up = now.age >= DIAL_MS && phone.held !== 'connecting'
  return {
    state: up ? 'connected' : 'connecting',
    label: now.run.servers[0],
    country: up ? 'DE' : '',
    txBytes: tx,
    rxBytes: rx,
  }
}

/** The real one holds the page for as long as the slowest server takes. */
function holdPage(ms: number): void {
  const end = Date.now() + ms
  while (Date.now() < end) {
    /* the page waits */
  }
}

export const tunnelMembers: Pick<
  ShellBridge,
  | 'vpnSupported'
  | 'vpnCaps'
  | 'vpnStart'
  | 'vpnState'
  | 'vpnPing'
  | 'vpnTest'
  | 'vpnStart2'
  | 'vpnState2'
  | 'vpnSetSplit'
  | 'vpnStop'
  | 'vpnDiag'
  | 'otaInfo'
  | 'installer'
  | 'signature'
> = {
  vpnSupported: () => phone.engine > 0,
  vpnCaps: () => JSON.stringify({ engine: phone.engine }),
  vpnStart2(given) {
    const job = JSON.parse(given) as Job
    const links = job.links.length ? job.links : phone.links
    if (!links.length) return 'فهرستی از سرورها روی گوشی نیست'
    change({ job, links, splitIran: job.splitIran })
    return begin({ servers: links, light: job.light })
  },
  vpnState2: () => JSON.stringify(state2()),
  vpnSetSplit: splitIran => change({ splitIran }),
  vpnStart: (config, _port, label) => coreRefuses(config) || begin({ servers: [label] }),
  vpnState: () => JSON.stringify(state1()),
  vpnPing(config, given) {
    const tags = given.split(',')
    if (tags.length > 5 || coreRefuses(config)) return '{}'
    holdPage(PING_MS)
    const { outbounds } = JSON.parse(config) as { outbounds: { tag: string }[] }
    const isDead = (tag: string): boolean =>
      phone.dead.some(address => JSON.stringify(outbounds.find(one => one.tag === tag)).includes(`"${address}"`))
    return JSON.stringify({
      results: tags.map((tag, place) =>
        isDead(tag) ? { success: false, error: 'timeout' } : { success: true, delay: 120 + place * 35 },
      ),
    })
  },
  vpnTest: config => phone.coreSays || coreRefuses(config),
  vpnStop: () =>
    change({ error: '', run: phone.run && { ...phone.run, stoppedAt: phone.run.stoppedAt ?? Date.now() } }),
  vpnDiag: () =>
    JSON.stringify(
      phone.engine
        ? { core: true, xray: '26.2.6', tun: true, geo: true, consent: phone.consent, abi: 'arm64-v8a', sdk: 34 }
        : { abi: 'arm64-v8a', sdk: 34 },
    ),
  otaInfo: () => JSON.stringify({ native: 2_000_002 }),
  installer: () => 'files',
  signature: () => 'ab'.repeat(32),
}

export const tunnelControls = {
  /** 0 for a shell without a tunnel engine; from the next load of the page on. */
  setEngine: (engine: 0 | 1 | 2): void => change({ engine, run: null }),
  /** The person takes the permission back in the phone's settings. */
  forgetConsent: (): void => change({ consent: false, run: null }),
  /** Holds the tunnel in a phase such as "weak", "searching" or "offline"; without one it takes its course. */
  holdPhase: (held = ''): void => change({ held }),
  /** The tunnel breaks down, and the engine says why. */
  breakTunnel: (error: string): void => change({ run: null, error }),
  /** The next start answers this. */
  refuseStart: (refusal: string): void => change({ refusal }),
  /** What the core says of every configuration it is to test. */
  refuseConfig: (coreSays = ''): void => change({ coreSays }),
  /** These servers answer no more; the older engine's page finds out by measuring. */
  killServers: (...dead: string[]): void => change({ dead }),
  /** The newer engine reads the service's links anew, as it does every few minutes; answers how many there are. */
  async recheck(): Promise<number> {
    const { url, token } = phone.job!.refresh!
    const answer = await fetch(url, { headers: { Authorization: `Bearer ${token}`, 'X-Client-Caps': 'ech,engine2' } })
    const { live } = (await answer.json()) as { live: { links: string[] } }
    change({ links: live.links })
    return live.links.length
  },
}
