// How a share link is taken apart. Never by `URL`: for these schemes some web views leave user, host and port empty.
import { fromBase64, type Bytes } from '../core/pure/bytes'

/** User, host and port stand as in the link; the host keeps an IPv6 literal's brackets. */
export interface LinkParts {
  user: string
  host: string
  port: string
  search: string
}

export function splitLink(link: string): LinkParts {
  const [address, query] = cutAt(cutAt(link.trim(), '#')[0], '?')
  const { user, server } = splitUser(cutAt(address.replace(/^.*?:\/\//s, ''), '/')[0])
  return { user, ...splitServer(server), search: query && `?${query}` }
}

/** The text before and after the first mark; without one, all of it is before. */
export function cutAt(text: string, mark: string): [before: string, after: string] {
  const at = text.indexOf(mark)
  return at < 0 ? [text, ''] : [text.slice(0, at), text.slice(at + mark.length)]
}

/** The last "@" counts, because a password may hold one. */
export function splitUser(text: string): { user: string; server: string } {
  const at = text.lastIndexOf('@')
  return { user: text.slice(0, Math.max(at, 0)), server: text.slice(at + 1) }
}

export function splitServer(text: string): { host: string; port: string } {
  const end = text.startsWith('[') ? text.indexOf(']') + 1 || text.length : text.lastIndexOf(':')
  if (end < 0) return { host: text, port: '' }
  return { host: text.slice(0, end), port: text[end] === ':' ? text.slice(end + 1) : '' }
}

export function parseQuery(search: string): Map<string, string> {
  const query = new Map<string, string>()
  for (const piece of search.replace(/^\?/, '').split('&')) {
    const [key, value] = cutAt(piece, '=')
    if (piece) query.set(decode(key).toLowerCase(), decode(value.replaceAll('+', ' ')))
  }
  return query
}

/** Percent escapes read as UTF-8; a text with a broken one stays as it is. */
export function decode(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

const strict = new TextDecoder('utf-8', { fatal: true })

/** Reads both alphabets, padded or not; what is no base64 gives the empty text. */
export function b64decode(input: string): string {
  const text = input.trim().replaceAll('-', '+').replaceAll('_', '/')
  if (!/^[a-z\d+/]+=*$/i.test(text)) return ''
  const padded = text.padEnd(Math.ceil(text.length / 4) * 4, '=')
  let bytes: Bytes
  try {
    bytes = fromBase64(padded)
  } catch {
    return ''
  }
  try {
    return strict.decode(bytes)
  } catch {
    return atob(padded) /* an older encoding: a byte a character */
  }
}

export function unbracket(host: string): string {
  return host.replace(/^\[/, '').replace(/\]$/, '')
}

export function toPort(text: string): number {
  const port = parseInt(text, 10)
  return port > 0 ? port : 443
}
