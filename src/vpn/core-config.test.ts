import { spawnSync } from 'node:child_process'
import { beforeEach, describe, expect, it } from 'vitest'
import { app } from '../core/app'
import { build, type CoreConfig } from './core-config'
import { GEO_IR } from './iran-ranges'

const ID = 'b831381d-6324-4d53-ad4f-8cda48b30811'
const VLESS = `vless://${ID}@a.example.com:443?type=ws&security=tls&path=/ws&alpn=h2,http/1.1`
const TROJAN = 'trojan://secret@b.example.com:443'
const tags = (config: CoreConfig): string[] => config.outbounds.map(({ tag }) => tag)

beforeEach(() => {
  app.GEO_IR = ['2.144.0.0/14', '2a10:ab00::/29']
})

it('one server: everything that stays outside goes by rules, the rest to it', () => {
  const config = build(VLESS)
  expect(Object.keys(config)).toEqual(['log', 'dns', 'inbounds', 'outbounds', 'routing'])
  expect(tags(config)).toEqual(['proxy', 'direct', 'block'])
  expect(config.inbounds).toMatchObject([{ listen: '127.0.0.1', port: 10808, protocol: 'socks' }])
  expect(config.dns!.servers).toMatchObject([
    { domains: ['regexp:.*\\.ir$'], skipFallback: true },
    '1.1.1.1',
    '8.8.8.8',
  ])
  expect(config.routing).toEqual({
    domainStrategy: 'IPIfNonMatch',
    rules: [
      { type: 'field', inboundTag: ['socks-in'], port: 53, network: 'udp', outboundTag: 'direct' },
      { type: 'field', outboundTag: 'block', ip: expect.arrayContaining(['10.0.0.0/8', 'fe80::/10']) as unknown },
      { type: 'field', outboundTag: 'direct', domain: ['regexp:.*\\.ir$'] },
      { type: 'field', outboundTag: 'direct', ip: ['2.144.0.0/14', '2a10:ab00::/29'] },
    ],
  })
})

it('several servers: numbered without gaps, watched and balanced', () => {
  const config = build([VLESS, 'vless://@refused', '', TROJAN], { socksPort: 10900 })
  expect(tags(config)).toEqual(['proxy', 'proxy1', 'direct', 'block'])
  expect(config.outbounds[1]).toMatchObject({ protocol: 'trojan', tag: 'proxy1' })
  expect(config.inbounds).toMatchObject([{ port: 10900 }])
  expect(config.routing!.rules.at(-1)).toEqual({ type: 'field', balancerTag: 'auto', ip: ['0.0.0.0/0', '::/0'] })
  expect(config.routing!.balancers).toEqual([{ tag: 'auto', selector: ['proxy'], strategy: { type: 'leastPing' } }])
  expect(config.observatory).toMatchObject({ subjectSelector: ['proxy'], probeInterval: '1m', enableConcurrency: true })
})

it('everything through the tunnel when Iran is not to go direct', () => {
  const config = build(VLESS, { iranDirect: false })
  expect(config.dns!.servers).toEqual(['1.1.1.1', '8.8.8.8'])
  expect(config.routing!.rules.map(({ outboundTag }) => outboundTag)).toEqual(['direct', 'block'])
})

it("stays valid without Iran's ranges", () => {
  for (const missing of [undefined, []]) {
    app.GEO_IR = missing
    expect(build(VLESS).routing!.rules[3]!.ip).toEqual(['0.0.0.0/32'])
  }
})

it('only the servers, to measure them', () => {
  const config = build([VLESS, TROJAN], { probe: true, socksPort: 10900 })
  expect(config).toEqual({
    log: { loglevel: 'none' },
    outbounds: [
      expect.objectContaining({ tag: 'proxy' }),
      expect.objectContaining({ tag: 'proxy1' }),
      { tag: 'direct', protocol: 'freedom', settings: {} },
    ],
  })
})

it('says why there is none', () => {
  expect(() => build(['', ''])).toThrow(new Error('کانفیگی داده نشد'))
  expect(() => build(undefined as unknown as string)).toThrow(new Error('کانفیگی داده نشد'))
  expect(() => build(['vless://@a', 'x'])).toThrow(new Error('هیچ‌کدام از کانفیگ‌های این سرویس پشتیبانی نمی‌شوند'))
})

// An older core of the same family: it knows neither reality nor the newer transports, but checks all the rest.
const V2RAY = spawnSync('v2ray', ['-version']).status === 0
describe.skipIf(!V2RAY)('a real core accepts', () => {
  const judge = (config: CoreConfig): { status: number | null; stdout: string } => {
    // It can't sniff QUIC.
    const text = JSON.stringify(config).replace('"http","tls","quic"', '"http","tls"')
    return spawnSync('v2ray', ['-test', '-config', 'stdin:'], { input: text, encoding: 'utf8' })
  }
  const vmess = (record: object): string =>
    `vmess://${btoa(JSON.stringify({ add: 'c.example.com', port: 443, id: ID, ...record }))}`
  const links: [string, string][] = [
    ['vless, ws, tls', VLESS],
    ['vless, tcp that looks like a page', `vless://${ID}@[2001:db8::1]:80?headerType=http&host=a,b`],
    ['vless, kcp', `vless://${ID}@a.example.com?type=kcp&headerType=srtp&path=seed`],
    ['vmess, ws, tls', vmess({ net: 'ws', host: 'h', path: '/x', tls: 'tls', aid: '0' })],
    ['vmess, tcp', vmess({})],
    ['trojan, tls', TROJAN],
    ['trojan, ws', 'trojan://secret@b.example.com?type=ws&host=h'],
    ['shadowsocks', 'ss://aes-256-gcm:secret@d.example.com:8388'],
  ]
  beforeEach(() => {
    app.GEO_IR = GEO_IR
  })

  it.each([
    ...links.map(([name, link]) => [name, [link]] as const),
    ['all of them together', links.map(([, link]) => link)] as const,
  ])('%s', (_, given) => {
    expect(judge(build(given))).toMatchObject({ status: 0 })
    expect(judge(build(given, { iranDirect: false }))).toMatchObject({ status: 0 })
  })

  it('and refuses a range that is none', () => {
    app.GEO_IR = ['2.144.0.0/33']
    expect(judge(build(VLESS)).status).toBeGreaterThan(0)
  })
})
