// One server in the core's own words.

/** An entry of the configuration's `outbounds`, still without its tag. */
export interface CoreOutbound {
  protocol: 'vless' | 'vmess' | 'trojan' | 'shadowsocks'
  /**
   * vless and vmess use `vnext`, trojan and shadowsocks `servers`. checkLink reads the first value
   * in this object, so no other key may come before it.
   */
  settings: { vnext: object[] } | { servers: object[] }
  streamSettings: StreamSettings
}

export interface StreamSettings {
  network: string
  security: string
  /**
   * The key follows the network's name, as wsSettings for ws.
   */
  [part: `${string}Settings`]: object
}

/** How a link says that its server is reached; an empty text counts as not given. */
export interface StreamParams {
  network?: string
  security?: string
  /**
   * Required because it is the last resort for the server name.
   */
  address: string
  sni?: string
  host?: string
  fp?: string
  alpn?: string
  path?: string
  serviceName?: string
  pbk?: string
  sid?: string
  spx?: string
  headerType?: string
  mode?: string
  extra?: string
  ech?: string
  allowInsecure?: boolean
}

export function buildStreamSettings(params: StreamParams): StreamSettings {
  // Settled once, so that the written name and the choice of settings agree; splithttp is renamed
  // only on output.
  const network = normNet(params.network)
  return {
    network: network === 'splithttp' ? 'xhttp' : network,
    ...securityPart(params),
    ...transportPart(network, params),
  }
}

export function normNet(network: string | undefined): string {
  const name = (network || 'tcp').toLowerCase()
  // "raw" is what the core calls tcp today.
  return name === 'h2' ? 'http' : name === 'raw' ? 'tcp' : name
}

function securityPart({
  security,
  sni,
  host,
  address,
  fp,
  alpn,
  pbk,
  sid,
  spx,
  ech,
  allowInsecure,
}: StreamParams): Omit<StreamSettings, 'network'> {
  // With || and not ??, because vmess hands over empty texts for missing fields: sni "" and host
  // "h" give "h".
  const serverName = sni || host || address
  const protocols = listOf(alpn)
  switch (security?.toLowerCase()) {
    case 'reality':
      return {
        security: 'reality',
        realitySettings: {
          serverName,
          fingerprint: fp || 'chrome',
          publicKey: pbk || '',
          shortId: sid || '',
          spiderX: spx || '/',
        },
      }
    case 'tls':
      return {
        security: 'tls',
        tlsSettings: {
          serverName,
          allowInsecure: !!allowInsecure,
          ...(fp && { fingerprint: fp }),
          ...(ech && { echConfigList: ech }),
          ...(protocols.length && { alpn: protocols }),
        },
      }
    // A missing or unknown security, such as "xtls", ends here too.
    default:
      return { security: 'none' }
  }
}

function transportPart(
  network: string,
  { path, host, serviceName, mode, extra, headerType }: StreamParams,
): Record<`${string}Settings`, object> {
  switch (network) {
    case 'ws':
      return { wsSettings: { path: path || '/', ...(host && { headers: { Host: host } }) } }
    case 'grpc':
      // vmess has no field for the service name, so its reader passes the path as both.
      return { grpcSettings: { serviceName: serviceName || path || '', ...(mode === 'multi' && { multiMode: true }) } }
    case 'xhttp':
    case 'splithttp': {
      const more = readExtra(extra)
      return {
        xhttpSettings: { path: path || '/', mode: mode || 'auto', ...(host && { host }), ...(more && { extra: more }) },
      }
    }
    case 'httpupgrade':
      return { httpupgradeSettings: { path: path || '/', ...(host && { host }) } }
    case 'kcp':
      return { kcpSettings: { header: { type: headerType || 'none' }, ...(path && { seed: path }) } }
    case 'tcp':
      return headerType?.toLowerCase() === 'http' ? { tcpSettings: { header: pageRequest(path, listOf(host)) } } : {}
    // An unknown transport keeps its name and gets no settings; acceptedLinks can sift it out by
    // asking the core.
    default:
      return {}
  }
}

/** Makes the connection look like somebody opening a page. */
function pageRequest(path: string | undefined, hosts: string[]): object {
  return {
    type: 'http',
    request: { version: '1.1', method: 'GET', path: [path || '/'], headers: hosts.length ? { Host: hosts } : {} },
  }
}

function listOf(text = ''): string[] {
  // "h2, http/1.1," gives two entries; an empty text gives none, so callers can leave the key out.
  return text
    .split(',')
    .map(piece => piece.trim())
    .filter(Boolean)
}

function readExtra(text: string | undefined): object | null {
  if (!text) return null
  try {
    const extra = JSON.parse(text) as unknown
    // A bare number such as 1 is valid JSON but no set of options, so it is dropped.
    return typeof extra === 'object' ? extra : null
  } catch {
    return null /* the server is reached without it too */
  }
}
