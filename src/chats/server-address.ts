import { API_ORIGIN } from '../core/net/origins'

/** Where the realtime link connects. A path after the host has to go into `path`: in the address itself it would name a channel. */
export function serverAddress(): { origin: string; path: string } {
  const { origin, pathname } = new URL(API_ORIGIN || '/', location.href)
  return { origin, path: `${pathname.replace(/\/+$/, '')}/socket.io/` }
}
