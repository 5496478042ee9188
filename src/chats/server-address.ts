import { API_ORIGIN } from '../core/net/origins'

/** Where the event channel is. A path in the server's address belongs into the protocol's own path; as part of the address it would be read as a channel's name. */
export function serverAddress(): { origin: string; path: string } {
  const { origin, pathname } = new URL(API_ORIGIN || '/', location.href)
  return { origin, path: `${pathname.replace(/\/+$/, '')}/socket.io/` }
}
