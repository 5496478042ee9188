// Who answers a request. Decided at once: a worker that waits before it decides has lost the request.

export type Route = 'share' | 'network' | 'media' | 'page' | 'built' | 'other'

/** Files that can only change together with the worker. */
const BUILT = /^\/((assets|icons|sounds|stickers|gifs|wallpapers)\/|start-check\.js$)/
/** Live answers, the guide for computers, and the Android package, which is far too large to keep. */
const LIVE = /^\/(api|socket\.io)(\/|$)|^\/(app\.apk|sw\.js|desktop-install(-en)?\.html)$/

export function routeOf({ method, url, mode }: Pick<Request, 'method' | 'url' | 'mode'>, scope: string): Route {
  const { origin, pathname } = new URL(url)
  if (method === 'POST' && pathname === new URL('share-target', scope).pathname) return 'share'
  if (method !== 'GET' || LIVE.test(pathname)) return 'network'
  // Inside the Android shell media come from the server's origin, the page from a local one.
  if (pathname.startsWith('/uploads/')) return 'media'
  if (origin !== new URL(scope).origin) return 'network'
  if (mode === 'navigate') return 'page'
  return BUILT.test(pathname) ? 'built' : 'other'
}
