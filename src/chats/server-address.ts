import type { RealtimeLink } from './types'
import { API_ORIGIN } from '../core/net/origins'

/** Where the realtime link connects. A path after the host has to go into `path`: in the address itself it would name a channel. */
export function serverAddress(): { origin: string; path: string } {
  const { origin, pathname } = new URL(API_ORIGIN || '/', location.href)
  return { origin, path: `${pathname.replace(/\/+$/, '')}/socket.io/` }
}

/** The same link goes on trying where the server is by now, so everybody who listens to it stays. */
export function followServer(link: RealtimeLink): void {
  const { origin, path } = serverAddress()
  const manager = link.io as unknown as { uri: string; opts: { path: string } }
  manager.uri = origin
  manager.opts.path = path
}
