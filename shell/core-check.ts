/** What the core knows; it grows with the core, so the page keeps no such list. */
const TRANSPORTS = ['tcp', 'raw', 'ws', 'grpc', 'xhttp', 'httpupgrade', 'kcp']
const CIPHERS = /^(2022-blake3-)?(aes-(128|256)-gcm|x?chacha20(-ietf)?-poly1305)$|^none$/

/** What the core says of a configuration; nothing when it takes it. One bad server spoils the whole. */
export function coreRefuses(config: string): string {
  const { outbounds } = JSON.parse(config) as { outbounds: Outbound[] }
  for (const {
    tag,
    settings: { vnext, servers },
    streamSettings,
  } of outbounds) {
    if (streamSettings && !TRANSPORTS.includes(streamSettings.network))
      return `unknown transport protocol: ${streamSettings.network}`
    for (const { port, users, method, password } of vnext ?? servers ?? []) {
      if (port > 65_535) return `invalid port of ${tag}: ${port}`
      if (users?.some(({ id }) => id.length > 30 && !/^[\da-f]{8}(-?[\da-f]{4}){3}-?[\da-f]{12}$/i.test(id)))
        return `invalid UUID of ${tag}`
      if (method && !CIPHERS.test(method)) return `unknown cipher method: ${method}`
      if (password === '') return 'Shadowsocks password is not specified'
    }
  }
  return ''
}

interface Outbound {
  tag: string
  settings: { vnext?: Server[]; servers?: Server[] }
  streamSettings?: { network: string }
}
interface Server {
  port: number
  users?: { id: string }[]
  method?: string
  password?: string
}
