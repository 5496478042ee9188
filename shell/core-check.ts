/** What the core says of a configuration; nothing when it takes it. One bad server spoils the whole. */
export function coreRefuses(config: string): string {
  const { outbounds } = JSON.parse(config) as { outbounds: { tag: string; settings: { vnext?: Server[]; servers?: Server[] } }[] }
  for (const { tag, settings: { vnext, servers } } of outbounds) {
    for (const { port, users } of vnext ?? servers ?? []) {
      if (port > 65_535) return `invalid port of ${tag}: ${port}`
      if (users?.some(({ id }) => id.length > 30 && !/^[\da-f]{8}(-?[\da-f]{4}){3}-?[\da-f]{12}$/i.test(id))) return `invalid UUID of ${tag}`
    }
  }
  return ''
}

interface Server { port: number; users?: { id: string }[] }
