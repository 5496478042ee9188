import { API_ORIGIN } from '../../core/net/origins'
import { httpUrl } from '../../core/safe'

/** An address that staff typed, as a link: a web page or a path on the server. Anything else, "javascript:" above all, is none. */
export function serverLink(address: unknown): string | null {
  const text = typeof address === 'string' ? address.trim() : ''
  return httpUrl(text.startsWith('/') ? (API_ORIGIN || location.origin) + text : text)
}
