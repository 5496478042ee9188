/** The foreign gateway's door for calls: a host with or without a port, as the server reads it; empty is off. */
export function admTurnGwOk(given?: string | null): boolean {
  const door = (given ?? '')
    .trim()
    .replace(/^turns?:/i, '')
    .replace(/\?.*$/, '')
    .replace(/\/+$/, '')
    .toLowerCase()
  if (!door) return true
  const [, address, host, port = '3478'] = /^(?:\[([0-9a-f:.]+)\]|([a-z0-9.-]{1,253}))(?::(\d{1,5}))?$/.exec(door) ?? []
  if (Number(port) < 1 || Number(port) > 65_535) return false
  if (host) return host.split('.').every(label => /^[a-z0-9]([a-z0-9-]{0,61}[a-z0-9])?$/.test(label))
  if (!address) return false
  try {
    return new URL(`http://[${address}]`).hostname.startsWith('[')
  } catch {
    return false
  }
}
