import '../src/vpn/xray'
import { app } from '../src/core/app'

const LINKS = 200
const ROUNDS = 300

const ID = 'b831381d-6324-4d53-ad4f-8cda48b30811'
const KINDS: ((host: string) => string)[] = [
  host =>
    `vless://${ID}@${host}:443?type=ws&security=tls&sni=${host}&host=${host}&path=%2Fws%3Fed%3D2048&fp=chrome&alpn=h2%2Chttp%2F1.1#%D8%A2%D9%84%D9%85%D8%A7%D9%86`,
  host =>
    `vless://${ID}@${host}:443?type=tcp&security=reality&sni=${host}&pbk=SbVKOEMjK0sIlbwg4akyBg5mL5KZwwB-ed4eEE7YnRc&sid=6ba85179&flow=xtls-rprx-vision`,
  host =>
    `vmess://${btoa(JSON.stringify({ v: '2', add: host, port: '443', id: ID, aid: '0', net: 'ws', host, path: '/ws', tls: 'tls' }))}`,
  host => `trojan://secret@${host}:443?type=grpc&serviceName=news&sni=${host}`,
  host => `ss://${btoa('aes-256-gcm:secret')}@${host}:8388`,
]

/** How many links a second become the text that the shell gets, Iran's ranges included. */
export function linksPerSecond(): number {
  const links = Array.from({ length: LINKS }, (_, at) => KINDS[at % KINDS.length]!(`s${at}.example.com`))
  const times = Array.from({ length: ROUNDS }, () => {
    const start = performance.now()
    JSON.stringify(app.XRAY!.build(links))
    return performance.now() - start
  })
  // Whatever else runs on the machine can only slow a round down.
  return (LINKS / Math.min(...times)) * 1000
}
