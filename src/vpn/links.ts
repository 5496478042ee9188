// From a share link to one outbound of the core's configuration, or to a short reason why not.
import { Explained } from '../core/pure/explained'
import { b64decode, cutAt, decode, parseQuery, splitLink, splitServer, splitUser, toPort, unbracket } from './link-text'
import { buildStreamSettings, normNet, type CoreOutbound, type StreamParams } from './outbound'

const READERS: Record<string, (link: string) => CoreOutbound> = {
  vless: parseVless,
  vmess: parseVmess,
  trojan: parseTrojan,
  ss: parseShadowsocks,
}
/** Transports that the core no longer has. */
const DEAD_NETS = ['http', 'quic']

/** Throws the reason, in words for the user, when the link can't be used. */
export function parseLink(link: string): CoreOutbound {
  const text = link.trim()
  const scheme = /^(vless|vmess|trojan|ss):\/\//i.exec(text)?.[1]!.toLowerCase()
  if (!scheme) throw new Explained('این نوع کانفیگ پشتیبانی نمی‌شود')
  const outbound = READERS[scheme]!(text)
  const { network } = outbound.streamSettings
  if (DEAD_NETS.includes(network)) throw new Explained(`این کانفیگ از روشِ قدیمیِ ${network} استفاده می‌کند`)
  return outbound
}

/** Throws for a link that the core would refuse: one such server makes it refuse the whole configuration. */
function checkLink(link: string): CoreOutbound {
  const outbound = parseLink(link)
  const [{ port, users, password }] = Object.values(outbound.settings)[0] as [
    { port: number; users?: { id: string }[]; password?: string },
  ]
  if (port > 65_535) throw new Explained('پورتِ کانفیگ نادرست است')
  if (users && !isCoreId(users[0]!.id)) throw new Explained('شناسهٔ کانفیگ نادرست است')
  if (password === '') throw new Explained('لینک ss بدون رمز')
  return outbound
}

/** The core makes an id of any text up to 30 bytes; a longer one must be a UUID. */
function isCoreId(id: string): boolean {
  return new TextEncoder().encode(id).length <= 30 || /^[\da-f]{8}(-?[\da-f]{4}){3}-?[\da-f]{12}$/i.test(id)
}

/** Null when the link can't be used. */
export function readLink(link: string): CoreOutbound | null {
  try {
    return checkLink(link)
  } catch {
    return null /* `reasons` tells why */
  }
}

export function usable(link: string): boolean {
  return readLink(link) !== null
}

/** Why links were refused, each reason once with its count; never anything of a link itself, which is as good as a password. */
export function reasons(links: string | readonly string[]): string[] {
  const counts = new Map<string, number>()
  for (const link of linkTexts(links)) {
    try {
      checkLink(link)
    } catch (refusal) {
      const scheme = /^([a-z\d+.-]+):\/\//i.exec(link)?.[1]!.toLowerCase() ?? '?'
      const reason = `${refusal instanceof Explained ? refusal.message : 'ناشناخته'} (${scheme})`
      counts.set(reason, (counts.get(reason) ?? 0) + 1)
    }
  }
  return Array.from(counts, ([reason, count]) => (count > 1 ? `${count} × ${reason}` : reason))
}

/** The links come from a server's answer, where anything may stand. */
export function linkTexts(links: string | readonly string[]): string[] {
  return [links]
    .flat()
    .map(link => String(link ?? ''))
    .filter(Boolean)
}

/** The name after the "#", where sellers write the location. */
export function labelOf(link: string): string {
  return decode(cutAt(link, '#')[1]).slice(0, 40)
}

function parseVless(link: string): CoreOutbound {
  const { user, host, port, search } = splitLink(link)
  const id = decode(user)
  if (!id) throw new Explained('لینک vless بدون شناسه')
  const query = parseQuery(search)
  const address = unbracket(host)
  const flow = normNet(query.get('type')) === 'tcp' && query.get('flow')
  return {
    protocol: 'vless',
    settings: {
      vnext: [
        {
          address,
          port: toPort(port),
          users: [{ id, encryption: query.get('encryption') || 'none', ...(flow && { flow }) }],
        },
      ],
    },
    streamSettings: buildStreamSettings({
      security: query.get('security'),
      allowInsecure: ['1', 'true'].includes(query.get('allowinsecure') ?? ''),
      pbk: query.get('pbk'),
      sid: query.get('sid'),
      spx: query.get('spx'),
      ech: query.get('ech'),
      ...streamOf(query, address),
    }),
  }
}

function parseTrojan(link: string): CoreOutbound {
  const { user, host, port, search } = splitLink(link)
  const password = decode(user)
  if (!password) throw new Explained('لینک trojan بدون رمز')
  const query = parseQuery(search)
  const address = unbracket(host)
  return {
    protocol: 'trojan',
    settings: { servers: [{ address, port: toPort(port), password }] },
    streamSettings: buildStreamSettings({
      security: query.get('security') || 'tls',
      allowInsecure: query.get('allowinsecure') === '1',
      ...streamOf(query, address),
    }),
  }
}

/** What vless and trojan write alike. */
function streamOf(query: Map<string, string>, address: string): StreamParams {
  return {
    address,
    network: query.get('type'),
    sni: query.get('sni'),
    host: query.get('host'),
    fp: query.get('fp'),
    alpn: query.get('alpn'),
    path: query.get('path'),
    serviceName: query.get('servicename'),
    headerType: query.get('headertype'),
    mode: query.get('mode'),
    extra: query.get('extra'),
  }
}

/** Nothing but base64 of a JSON record after the scheme. */
function parseVmess(link: string): CoreOutbound {
  const unreadable = 'لینک vmess خوانده نشد'
  let record: Record<string, unknown> | null
  try {
    record = JSON.parse(b64decode(link.slice('vmess://'.length))) as typeof record
  } catch {
    throw new Explained(unreadable)
  }
  const text = (field: string): string => {
    const value = record?.[field] ?? ''
    if (typeof value !== 'string') throw new Explained(unreadable)
    return value
  }
  // Some makers write numbers as texts.
  const number = (field: string): string => String(record?.[field])

  const address = unbracket(text('add'))
  const id = text('id')
  const path = text('path')
  if (!address || !id) throw new Explained('لینک vmess ناقص')
  return {
    protocol: 'vmess',
    settings: {
      vnext: [
        {
          address,
          port: toPort(number('port')),
          users: [{ id, alterId: parseInt(number('aid'), 10) || 0, security: text('scy') || 'auto' }],
        },
      ],
    },
    streamSettings: buildStreamSettings({
      address,
      path,
      serviceName: path,
      network: text('net'),
      security: text('tls'),
      headerType: text('type'),
      sni: text('sni'),
      host: text('host'),
      fp: text('fp'),
      alpn: text('alpn'),
      mode: text('mode'),
    }),
  }
}

/** Method and password stand before the server; older links encode all of it. */
function parseShadowsocks(link: string): CoreOutbound {
  const body = cutAt(cutAt(link.slice('ss://'.length), '#')[0], '?')[0]
  const { user, server } = splitUser(body.includes('@') ? body : b64decode(body))
  const [method, password] = cutAt(body.includes('@') ? credentialsOf(user) : user, ':')
  const { host, port } = splitServer(server)
  const address = unbracket(host)
  if (!address || !method) throw new Explained('لینک ss خوانده نشد')
  return {
    protocol: 'shadowsocks',
    settings: { servers: [{ address, port: toPort(port), method, password }] },
    streamSettings: { network: 'tcp', security: 'none' },
  }
}

/** In base64, plain, or base64 whose padding the maker has percent-encoded. */
function credentialsOf(user: string): string {
  const plain = decode(user)
  if (plain.includes(':')) return plain
  const decoded = b64decode(plain)
  return decoded.includes(':') ? decoded : ''
}
