// The whole configuration that the shell's older engine runs. It names every range itself: on Android the core can't find its data files.
import { app } from '../core/app'
import { Explained } from '../core/pure/explained'
import { linkTexts, readLink } from './links'
import type { CoreOutbound } from './outbound'
import { DOMESTIC_RESOLVER, PROBE_URL, PUBLIC_RESOLVERS } from './settings'

export interface CoreConfig {
  log: { loglevel: 'warning' | 'none' }
  dns?: { servers: (string | object)[]; queryStrategy: string }
  inbounds?: object[]
  outbounds: ((CoreOutbound | { protocol: 'freedom' | 'blackhole'; settings: object }) & { tag: string })[]
  routing?: { domainStrategy: string; rules: RoutingRule[]; balancers?: object[] }
  observatory?: object
}

interface RoutingRule {
  type: 'field'
  inboundTag?: string[]
  port?: number
  network?: string
  outboundTag?: string
  balancerTag?: string
  domain?: string[]
  ip?: readonly string[]
}

export interface BuildOptions {
  socksPort?: number
  /** Iran's own names and addresses bypass the tunnel, unless this is `false`. */
  iranDirect?: boolean
  /** Only what measuring needs: the servers. */
  probe?: boolean
}

/** Balancer and observatory choose their servers by how the tags begin. */
const PROXY = 'proxy'
const IRAN_NAMES = ['regexp:.*\\.ir$']

/** Private and special ranges: the phone's own surroundings, and where poisoned DNS answers lead. */
const PRIVATE = [
  '0.0.0.0/8',
  '10.0.0.0/8',
  '100.64.0.0/10',
  '127.0.0.0/8',
  '169.254.0.0/16',
  '172.16.0.0/12',
  '192.168.0.0/16',
  '224.0.0.0/4',
  '240.0.0.0/4',
  '::1/128',
  'fc00::/7',
  'fe80::/10',
]

/** Throws, in words for the user, when no link can be used. */
export function build(
  links: string | readonly string[],
  { socksPort, iranDirect, probe }: BuildOptions = {},
): CoreConfig {
  const given = linkTexts(links)
  const servers = given
    .map(readLink)
    .filter(server => server !== null)
    .map((server, at) => ({ ...server, tag: `${PROXY}${at || ''}` }))
  if (!servers.length)
    throw new Explained(given.length ? 'هیچ‌کدام از کانفیگ‌های این سرویس پشتیبانی نمی‌شوند' : 'کانفیگی داده نشد')
  if (probe)
    return { log: { loglevel: 'none' }, outbounds: [...servers, { tag: 'direct', protocol: 'freedom', settings: {} }] }

  const direct = iranDirect !== false
  const several = servers.length > 1
  return {
    log: { loglevel: 'warning' },
    dns: {
      servers: [
        ...(direct ? [{ address: DOMESTIC_RESOLVER, domains: IRAN_NAMES, skipFallback: true }] : []),
        ...PUBLIC_RESOLVERS,
      ],
      queryStrategy: 'UseIP',
    },
    inbounds: [
      {
        tag: 'socks-in',
        listen: '127.0.0.1',
        port: socksPort || 10808,
        protocol: 'socks',
        settings: { auth: 'noauth', udp: true, ip: '127.0.0.1' },
        // The tunnel hands over bare addresses; the names are read from the traffic.
        sniffing: { enabled: true, destOverride: ['http', 'tls', 'quic'], routeOnly: false },
      },
    ],
    outbounds: [
      ...servers,
      { tag: 'direct', protocol: 'freedom', settings: { domainStrategy: 'UseIP' } },
      { tag: 'block', protocol: 'blackhole', settings: {} },
    ],
    routing: {
      domainStrategy: 'IPIfNonMatch',
      rules: rules(direct, several),
      ...(several && { balancers: [{ tag: 'auto', selector: [PROXY], strategy: { type: 'leastPing' } }] }),
    },
    ...(several && {
      observatory: { subjectSelector: [PROXY], probeURL: PROBE_URL, probeInterval: '1m', enableConcurrency: true },
    }),
  }
}

/**
 * The first match counts. Names are matched first, addresses only when no rule knew the name; a rule for everything
 * would match in that first round and put the address rules out of work. What matches none goes to the first server.
 */
function rules(iranDirect: boolean, several: boolean): RoutingRule[] {
  const list: RoutingRule[] = [
    // First, because the phone's resolver may have a private address.
    { type: 'field', inboundTag: ['socks-in'], port: 53, network: 'udp', outboundTag: 'direct' },
    { type: 'field', outboundTag: 'block', ip: PRIVATE },
  ]
  if (iranDirect) {
    list.push(
      { type: 'field', outboundTag: 'direct', domain: IRAN_NAMES },
      // The core refuses an empty list.
      { type: 'field', outboundTag: 'direct', ip: app.GEO_IR?.length ? app.GEO_IR : ['0.0.0.0/32'] },
    )
  }
  if (several) list.push({ type: 'field', balancerTag: 'auto', ip: ['0.0.0.0/0', '::/0'] })
  return list
}
