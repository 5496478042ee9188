// The share links of a service. All of them lead to addresses that are reserved for documentation.
import { createHash } from 'node:crypto'
import type { Kind } from './pricing'

/**
 * Builds the connection links of a VPN service from two fixed lists of places: one for the
 * 'national' kind, the other for any other kind. Each place holds its name and a `make` function
 * that turns a service's uuid and that name into one link. allLinks strips the `ech` parameter
 * from every link, while linksFor shortens the list and strips `ech` according to what the client
 * says it can do. The lists are built once on loading, so a link depends on the uuid and the place
 * alone.
 */
interface Place {
  name: string
  make: (uuid: string, name: string) => string
}

/**
 * The same name gives the same 32 bytes, so key-like fields stay equal from one call, and one
 * start, to the next.
 */
const bytesFor = (name: string): Buffer => createHash('sha256').update(name).digest()
/**
 * User, query values and name are percent-encoded, so an '&', '#' or '@' in them can't split the
 * link: '/live' becomes '%2Flive'. Server and query keys go in as they are and must be fit for a
 * URL already.
 */
const url = (scheme: string, user: string, server: string, query: Record<string, string>, name: string): string =>
  `${scheme}://${encodeURIComponent(user)}@${server}?${Object.entries(query)
    .map(([key, value]) => `${key}=${encodeURIComponent(value)}`)
    .join('&')}#${encodeURIComponent(name)}`

/** Hides the server's name from whoever watches the line (an ECHConfigList with one X25519 key). */
function echConfig(publicName: string): string {
  const name = Buffer.from(publicName)
  // Lengths are written as single bytes, so the contents must stay below 256. For
  // 'front.vpn.example' (17 bytes) they come to 5 + 32 + 8 + 17 + 2 = 64, the config to 68 and the
  // whole list to 70. A public name may thus have at most 208 bytes.
  const contents = Buffer.concat([
    Buffer.from([1, 0, 0x20, 0, 32]),
    bytesFor(publicName),
    Buffer.from([0, 4, 0, 1, 0, 1, 0, name.length]),
    name,
    Buffer.from([0, 0]),
  ])
  const config = Buffer.concat([Buffer.from([0xfe, 0x0d, 0, contents.length]), contents])
  return Buffer.concat([Buffer.from([0, config.length]), config]).toString('base64')
}

/**
 * The first call fixes server and query when the lists are built, the second adds uuid and name
 * for each service.
 */
const vless =
  (server: string, query: Record<string, string>) =>
  (uuid: string, name: string): string =>
    url('vless', uuid, server, { encryption: 'none', ...query }, name)

const tls = (sni: string): Record<string, string> => ({ security: 'tls', sni, fp: 'chrome' })

/** The first five differ most: clients that can't hold more get only them. */
const ABROAD: Place[] = [
  {
    name: '🇩🇪 آلمان ۱',
    make: vless('192.0.2.10:443', {
      ...tls('de1.vpn.example'),
      type: 'ws',
      host: 'de1.vpn.example',
      path: '/live',
      ech: echConfig('front.vpn.example'),
    }),
  },
  {
    name: '🇳🇱 هلند ۱',
    make: vless('192.0.2.20:443', {
      security: 'reality',
      type: 'tcp',
      flow: 'xtls-rprx-vision',
      sni: 'www.example.com',
      fp: 'chrome',
      pbk: bytesFor('nl1').toString('base64url'),
      sid: '6ba85179',
    }),
  },
  {
    name: '🇫🇮 فنلاند',
    // This format carries everything, the name too, as JSON in base64. Base64 has no '&', so
    // withoutEch leaves such a link as it is.
    make: (id, ps) =>
      `vmess://${Buffer.from(
        JSON.stringify({
          v: '2',
          ps,
          add: '198.51.100.30',
          port: '443',
          id,
          aid: '0',
          scy: 'auto',
          net: 'ws',
          type: 'none',
          host: 'fi.vpn.example',
          path: '/vm',
          tls: 'tls',
          sni: 'fi.vpn.example',
        }),
      ).toString('base64')}`,
  },
  {
    name: '🇫🇷 فرانسه',
    make: (uuid, name) => url('trojan', uuid, '198.51.100.40:443', { ...tls('fr.vpn.example'), type: 'tcp' }, name),
  },
  {
    name: '🇹🇷 ترکیه',
    make: (uuid, name) =>
      `ss://${Buffer.from(`chacha20-ietf-poly1305:${uuid}`).toString('base64url')}@203.0.113.50:8388#${encodeURIComponent(name)}`,
  },
  {
    name: '🇩🇪 آلمان ۲',
    make: vless('192.0.2.11:443', { ...tls('de2.vpn.example'), type: 'grpc', serviceName: 'live', mode: 'gun' }),
  },
  {
    name: '🇸🇪 سوئد',
    make: vless('[2001:db8::60]:443', {
      ...tls('se.vpn.example'),
      type: 'xhttp',
      host: 'se.vpn.example',
      path: '/x',
      mode: 'auto',
    }),
  },
  {
    name: '🇬🇧 انگلستان',
    make: vless('203.0.113.70:8443', {
      ...tls('uk.vpn.example'),
      type: 'httpupgrade',
      host: 'uk.vpn.example',
      path: '/up',
    }),
  },
]
const AT_HOME: Place[] = [
  {
    name: '🇮🇷 تهران',
    make: vless('198.51.100.80:443', { ...tls('thr.vpn.example'), type: 'ws', host: 'thr.vpn.example', path: '/ir' }),
  },
  {
    name: '🇮🇷 شیراز',
    make: (uuid, name) => url('trojan', uuid, '198.51.100.90:443', { ...tls('syz.vpn.example'), type: 'tcp' }, name),
  },
]

/**
 * Goes with the order of ABROAD: a client without 'engine2' gets 5 of its 8 places. AT_HOME has
 * two, so nothing is cut there.
 */
const MOST_WITHOUT_ENGINE = 5

/** All links for copying into any app. */
export function allLinks(kind: Kind, uuid: string): string[] {
  return (kind === 'national' ? AT_HOME : ABROAD).map(({ name, make }) => withoutEch(make(uuid, name)))
}

/** The links that this client can connect with. */
export function linksFor(caps: string[], kind: Kind, uuid: string): string[] {
  const links = (kind === 'national' ? AT_HOME : ABROAD).map(({ name, make }) => make(uuid, name))
  // The cut goes by position, and `undefined` as its end keeps the whole list.
  return links
    .slice(0, caps.includes('engine2') ? undefined : MOST_WITHOUT_ENGINE)
    .map(link => (caps.includes('ech') ? link : withoutEch(link)))
}

/**
 * Takes the parameter up to the next '&' or '#', so the name after '#' stays. It needs the '&' in
 * front, which is there because vless puts `encryption` first.
 */
const withoutEch = (link: string): string => link.replace(/&ech=[^&#]*/, '')
