/*
 * Holds the link readers to exact results, from the raw text of a link to the server record, the
 * stream settings or the refusal that comes out. The tables pair a link with its expected object
 * and compare with toStrictEqual, so a key that is present but undefined fails like a wrong value.
 * Refusals are seen from three sides: what parseLink throws, what reasons lists and what usable
 * answers. The last tests call the name, query and base64 readers directly.
 */
import { describe, expect, it } from 'vitest'
import { b64decode, parseQuery } from './link-text'
import { labelOf, parseLink, reasons, usable } from './links'

/**
 * At 36 characters it is past the 30 bytes that isCoreId takes as free text, so it must match the
 * UUID pattern. The refusal cases that drop or change one character rely on that.
 */
const ID = 'b831381d-6324-4d53-ad4f-8cda48b30811'
/**
 * The record may be null: that encodes the text "null", which parses well and then fails for want
 * of an address, not as unreadable.
 */
const vmess = (record: unknown): string => `vmess://${btoa(JSON.stringify(record))}`
/**
 * Also proves an absence: plain tcp must come without any tcpSettings key.
 */
const NO_TLS = { network: 'tcp', security: 'none' }

const server = (link: string): object => {
  // Trojan and ss keep their server under `servers`, vless and vmess under `vnext`; the `in` test
  // narrows the union.
  const { settings } = parseLink(link)
  return 'servers' in settings ? settings.servers[0]! : settings.vnext[0]!
}

describe('the server of a link', () => {
  // `user` changes the one user, `place` the address or port. The defaults are what the parser
  // fills in, so `vless({})` after a link with port 0 says that 0 became 443.
  const vless = (user: object, place: object = {}): object => ({
    address: 'a.ir',
    port: 443,
    users: [{ id: ID, encryption: 'none', ...user }],
    ...place,
  })
  // Here alterId 0 and port 443 also stand for unreadable input: aid "x" parses to NaN and falls
  // to 0, and a null port becomes the text "null" and falls to 443.
  const vmessUser = (user: object, place: object = {}): object => ({
    address: 'a.ir',
    port: 443,
    users: [{ id: ID, alterId: 0, security: 'auto', ...user }],
    ...place,
  })
  // The password holds a colon on purpose: only the first colon divides, so "aes-256-gcm:a:b"
  // gives the password "a:b". The different ss spellings below must all end in these values.
  const shadowsocks = { address: 'a.ir', port: 8388, method: 'aes-256-gcm', password: 'a:b' }

  it.each([
    [
      'vless, in capitals, with a flow and no transport',
      ` VLESS://${ID}@a.ir:443?flow=xtls-rprx-vision `,
      vless({ flow: 'xtls-rprx-vision' }),
    ],
    ['a flow that only tcp has', `vless://${ID}@a.ir?type=ws&flow=xtls-rprx-vision`, vless({})],
    [
      'an IPv6 address with a port',
      `vless://${ID}@[2001:db8::1]:8443`,
      vless({}, { address: '2001:db8::1', port: 8443 }),
    ],
    ['an IPv6 address without one', `vless://${ID}@[2001:db8::1]/path`, vless({}, { address: '2001:db8::1' })],
    ['port 0', `vless://${ID}@a.ir:0`, vless({})],
    ['a port with something behind', `vless://${ID}@a.ir:80x`, vless({}, { port: 80 })],
    [
      'trojan, its password with an @ and an escape',
      'trojan://p@ss%3F@a.ir:8443/x#name',
      { address: 'a.ir', port: 8443, password: 'p@ss?' },
    ],
    [
      'vmess with texts for numbers',
      vmess({ add: 'a.ir', id: ID, port: '8443', aid: '2', scy: 'zero' }),
      vmessUser({ alterId: 2, security: 'zero' }, { port: 8443 }),
    ],
    [
      'vmess with the least, and nulls',
      vmess({ add: '[a.ir]', id: ID, port: null, aid: 'x', host: null }),
      vmessUser({}),
    ],
    ['ss with encoded credentials', `ss://${btoa('aes-256-gcm:a:b')}@a.ir:8388/?plugin=x#name`, shadowsocks],
    [
      'ss, the padding percent-encoded',
      `ss://${btoa('aes-256-gcm:a:b').replaceAll('=', '%3D')}@a.ir:8388`,
      shadowsocks,
    ],
    ['ss with plain credentials', 'ss://aes-256-gcm:a%3Ab@a.ir:8388', shadowsocks],
    ['ss, encoded whole', `ss://${btoa('aes-256-gcm:a:b@a.ir:8388')}#name`, shadowsocks],
    ['ss without a port', 'ss://aes-256-gcm:a%3Ab@[::1]', { ...shadowsocks, address: '::1', port: 443 }],
  ])('%s', (_, link, expected) => expect(server(link)).toStrictEqual(expected))
})

describe('how a server is reached', () => {
  // The address is fixed to a.ir, so a serverName of a.ir below means that neither sni nor host
  // was given.
  const vless = (query: string): string => `vless://${ID}@a.ir?${query}`
  // Trojan reads less than vless: only "1" allows insecure, and ech isn't passed on. So
  // "allowInsecure=true&ech=x" ends as plain tls with allowInsecure false.
  const trojan = (query: string): string => `trojan://p@a.ir?${query}`
  // Leaves out the network, which each case adds; allowInsecure is written even when false.
  const tls = (more: object = {}): object => ({
    security: 'tls',
    tlsSettings: { serverName: 'a.ir', allowInsecure: false, ...more },
  })

  // Query keys lose their case, so serviceName and servicename are one key and the later "two"
  // wins. Values differ: "HTTP" counts as a header type, but "Multi" isn't "multi" and sets no
  // multiMode. The plus in ech must come as %2B, since a bare one is read as a space.
  it.each([
    ['nothing said', vless(''), NO_TLS],
    ['an unknown security', vless('security=xtls'), NO_TLS],
    [
      'tls with everything',
      vless('security=TLS&sni=s&host=h&fp=firefox&ech=AB%2BC%3D&alpn=h2,%20http/1.1,&allowInsecure=true'),
      {
        network: 'tcp',
        ...tls({
          serverName: 's',
          allowInsecure: true,
          fingerprint: 'firefox',
          echConfigList: 'AB+C=',
          alpn: ['h2', 'http/1.1'],
        }),
      },
    ],
    [
      'reality with everything',
      vless('security=reality&host=h&fp=safari&pbk=K&sid=ab&spx=%2Fx'),
      {
        network: 'tcp',
        security: 'reality',
        realitySettings: { serverName: 'h', fingerprint: 'safari', publicKey: 'K', shortId: 'ab', spiderX: '/x' },
      },
    ],
    [
      'reality with the least',
      vless('security=reality'),
      {
        network: 'tcp',
        security: 'reality',
        realitySettings: { serverName: 'a.ir', fingerprint: 'chrome', publicKey: '', shortId: '', spiderX: '/' },
      },
    ],
    [
      'ws',
      vless('type=ws&host=h&path=%2Fa%3Fed%3D1'),
      { network: 'ws', security: 'none', wsSettings: { path: '/a?ed=1', headers: { Host: 'h' } } },
    ],
    ['ws with the least', vless('type=WS'), { network: 'ws', security: 'none', wsSettings: { path: '/' } }],
    [
      'grpc',
      vless('type=grpc&serviceName=one&servicename=two&mode=multi'),
      { network: 'grpc', security: 'none', grpcSettings: { serviceName: 'two', multiMode: true } },
    ],
    [
      'grpc named by its path',
      vless('type=grpc&path=p&mode=Multi'),
      { network: 'grpc', security: 'none', grpcSettings: { serviceName: 'p' } },
    ],
    [
      'httpupgrade',
      vless('type=httpupgrade&path=/u&host=h'),
      { network: 'httpupgrade', security: 'none', httpupgradeSettings: { path: '/u', host: 'h' } },
    ],
    [
      'xhttp',
      vless('type=xhttp&host=h&mode=packet-up&extra=%7B%22a%22%3A1%7D'),
      {
        network: 'xhttp',
        security: 'none',
        xhttpSettings: { path: '/', mode: 'packet-up', host: 'h', extra: { a: 1 } },
      },
    ],
    [
      'xhttp by its old name, with an unreadable extra',
      vless('type=splithttp&extra=%7B'),
      { network: 'xhttp', security: 'none', xhttpSettings: { path: '/', mode: 'auto' } },
    ],
    [
      'an extra that is only a number',
      vless('type=xhttp&extra=1'),
      { network: 'xhttp', security: 'none', xhttpSettings: { path: '/', mode: 'auto' } },
    ],
    [
      'tcp that looks like a page',
      vless('headerType=HTTP&host=a,%20b&path=/p'),
      {
        ...NO_TLS,
        tcpSettings: {
          header: {
            type: 'http',
            request: { version: '1.1', method: 'GET', path: ['/p'], headers: { Host: ['a', 'b'] } },
          },
        },
      },
    ],
    [
      'the same without a host',
      vless('headerType=http'),
      {
        ...NO_TLS,
        tcpSettings: { header: { type: 'http', request: { version: '1.1', method: 'GET', path: ['/'], headers: {} } } },
      },
    ],
    [
      'kcp',
      vless('type=kcp&path=seed&headerType=srtp'),
      { network: 'kcp', security: 'none', kcpSettings: { header: { type: 'srtp' }, seed: 'seed' } },
    ],
    [
      'tcp by its newer name',
      vless('type=raw&headerType=http'),
      {
        ...NO_TLS,
        tcpSettings: { header: { type: 'http', request: { version: '1.1', method: 'GET', path: ['/'], headers: {} } } },
      },
    ],
    ['a transport nobody knows', vless('type=Constructor'), { network: 'constructor', security: 'none' }],
    ['trojan: tls unless it says otherwise', trojan('allowInsecure=true&ech=x'), { network: 'tcp', ...tls() }],
    ['trojan, insecure allowed', trojan('allowInsecure=1'), { network: 'tcp', ...tls({ allowInsecure: true }) }],
    ['trojan without tls', trojan('security=none'), NO_TLS],
    [
      'vmess over grpc',
      vmess({ add: 'a.ir', id: ID, net: 'grpc', path: 'news', tls: 'tls' }),
      { network: 'grpc', ...tls(), grpcSettings: { serviceName: 'news' } },
    ],
    [
      'vmess that looks like a page',
      vmess({ add: 'a.ir', id: ID, net: 'tcp', type: 'http', host: 'h' }),
      {
        ...NO_TLS,
        tcpSettings: {
          header: { type: 'http', request: { version: '1.1', method: 'GET', path: ['/'], headers: { Host: ['h'] } } },
        },
      },
    ],
    ['ss', 'ss://aes-256-gcm:p@a.ir?type=ws&security=tls', NO_TLS],
  ])('%s', (_, link, expected) => expect(parseLink(link).streamSettings).toStrictEqual(expected))
})

describe('refusals', () => {
  it.each([
    ['vless://@a.ir:443', 'لینک vless بدون شناسه'],
    ['vless://a.ir:443', 'لینک vless بدون شناسه'],
    [`${vmess({ add: 'a.ir', id: ID })}#name`, 'لینک vmess خوانده نشد'],
    ['vmess://', 'لینک vmess خوانده نشد'],
    [vmess({ add: 'a.ir', id: ID, path: 5 }), 'لینک vmess خوانده نشد'],
    [vmess({ add: 'a.ir' }), 'لینک vmess ناقص'],
    [vmess(null), 'لینک vmess ناقص'],
    ['trojan://@a.ir', 'لینک trojan بدون رمز'],
    [`ss://${btoa('aes-256-gcm:secret')}`, 'لینک ss خوانده نشد'],
    ['ss://aes-256-gcm:p@', 'لینک ss خوانده نشد'],
    ['ss://aes-256-gcm@a.ir', 'لینک ss خوانده نشد'],
    ['hysteria2://p@a.ir', 'این نوع کانفیگ پشتیبانی نمی‌شود'],
    ['', 'این نوع کانفیگ پشتیبانی نمی‌شود'],
    [`vless://${ID}@a.ir?type=h2`, 'این کانفیگ از روشِ قدیمیِ http استفاده می‌کند'],
    [`vless://${ID}@a.ir?type=quic`, 'این کانفیگ از روشِ قدیمیِ quic استفاده می‌کند'],
  ])('%s', (link, reason) => {
    // A bare string would pass for any message that contains it; an Error makes the whole message
    // count.
    expect(() => parseLink(link)).toThrow(new Error(reason))
    // The same refusal must come back as false here, not as a throw.
    expect(usable(link)).toBe(false)
  })

  // parseLink lets these through; the checks after it refuse them. 65536 is the first port too
  // high, and the last case uses 65535, the highest allowed, with an id of 4 bytes that needs no
  // UUID form.
  it.each([
    ['a port that no machine has', `trojan://p@a.ir:65536`, ['پورتِ کانفیگ نادرست است (trojan)']],
    ['a UUID that lost a digit', `vless://${ID.slice(1)}@a.ir`, ['شناسهٔ کانفیگ نادرست است (vless)']],
    [
      'a UUID with a letter too far',
      vmess({ add: 'a.ir', id: ID.replace('b', 'g') }),
      ['شناسهٔ کانفیگ نادرست است (vmess)'],
    ],
    ['ss without a password', 'ss://aes-256-gcm:@a.ir', ['لینک ss بدون رمز (ss)']],
    ['a name in place of a UUID, which the core takes', 'vless://sara@a.ir:65535', []],
  ])('what the core refuses: %s', (_, link, why) => {
    // A single link may be given without a list; an empty answer means that it was accepted.
    expect(reasons(link)).toEqual(why)
    expect(usable(link)).toBe(!why.length)
  })

  it('are counted by reason and kind, and tell nothing of a link', () => {
    // The scheme is lowercased, so both vless links share one entry with count 2. "secret" has no
    // scheme and shows as "?", the empty text is skipped, and the good trojan link adds nothing.
    // Entries stand in the order of their first refusal.
    expect(reasons(['vless://@secret.ir', 'secret', '', 'trojan://p@a.ir', 'VLESS://@other.ir'])).toEqual([
      '2 × لینک vless بدون شناسه (vless)',
      'این نوع کانفیگ پشتیبانی نمی‌شود (?)',
    ])
    expect(reasons(`vless://${ID}@a.ir`)).toEqual([])
  })
})

it("reads a link's name", () => {
  // Only the first "#" cuts, and a plus stays a plus, unlike in a query.
  expect(labelOf('vless://x@y#%F0%9F%87%A9%F0%9F%87%AA%20Berlin+1#2')).toBe('🇩🇪 Berlin+1#2')
  expect(labelOf('vless://x@y#50%')).toBe('50%')
  // The limit of 40 applies after decoding, so escapes don't use it up.
  expect(labelOf(`vless://x@y#${'n'.repeat(50)}`)).toHaveLength(40)
  expect(labelOf('vless://x@y')).toBe('')
})

it('reads a query', () => {
  // "A%42" is decoded before it is lowercased, giving "ab". The plus turns into a space before
  // decoding, so it does so even beside the broken "%zz". "X=2=3" replaces x, and its value keeps
  // the second "=".
  expect([...parseQuery('?A%42=1+2&&flag&bad=a+%zz&x=1&X=2=3')]).toEqual([
    ['ab', '1 2'],
    ['flag', ''],
    ['bad', 'a %zz'],
    ['x', '2=3'],
  ])
})

// "/+8" gives bytes that are not UTF-8, so they are read one character a byte. Five characters
// can't be padded to valid base64, and a space inside fails the pattern, though spaces around the
// text are trimmed.
it.each([
  ['2LPZhNin2YU', 'سلام'],
  ['Pz8_Pj4-', '???>>>'],
  [' YQ== ', 'a'],
  ['/+8', 'ÿï'],
  ['YWJjZ', ''],
  ['YW Jj', ''],
  ['سلام', ''],
  ['', ''],
])('reads the base64 "%s"', (input, text) => expect(b64decode(input)).toBe(text))
