// Only the app's own page runs as the app. A page of the server's, opened by a tap on its address, could read this device's keys.

/** What a browser shows without running anything. No "+": pictures and films of that kind are XML, which may hold a page. */
const SHOWN = /^((image|video|audio)\/[\w.-]+|application\/(pdf|json|ogg)|text\/plain)$/
/** Too large to lead through here: untouched, its download can go on after a cut. The whole header, for browsers go by the last of several types. */
const PACKAGE = 'application/vnd.android.package-archive'

/** A player, a picture or the app itself asks: that runs nothing, whatever comes. */
export const isForMedia = ({ destination, mode }: Request): boolean =>
  mode !== 'navigate' && /^(|image|audio|video|track|font)$/.test(destination)

/**
 * The server's answer without the power of this origin. Nothing but its bytes is believed: other words of it could send the
 * reader on, or make a page of them after all. `asPage`: a page may be read, but no script of it runs.
 */
export function contained(answer: Response, asPage = false): Response {
  const { status, statusText, headers: said } = answer
  const told = (said.get('Content-Type') ?? '').toLowerCase()
  const type = told.split(';')[0]!.trim()
  // A detour is the browser's to follow, and comes back here if it leads to this site.
  if (!status || told === PACKAGE) return answer

  const headers = new Headers({ 'X-Content-Type-Options': 'nosniff' })
  const kept = ['Accept-Ranges', 'Content-Range', 'Last-Modified', 'ETag', 'Cache-Control']
  for (const name of said.has('Content-Encoding') ? kept : [...kept, 'Content-Length'])
    if (said.has(name)) headers.set(name, said.get(name)!)

  const isPage = asPage && type === 'text/html'
  const named = said.get('Content-Disposition') ?? ''
  if (/^attachment\b/i.test(named)) headers.set('Content-Disposition', named)
  if (isPage || SHOWN.test(type)) {
    const charset = /;\s*charset="?([\w-]+)/.exec(told)?.[1]
    headers.set('Content-Type', charset ? `${type}; charset=${charset}` : type)
    // In a sandbox browsers show no PDF, and ask for a film once more as a stranger. Nothing of either runs outside their own reader.
    if (!/^(video|audio|application)\//.test(type))
      headers.set('Content-Security-Policy', isPage ? READ_ONLY : 'sandbox')
  } else {
    headers.set('Content-Type', 'application/octet-stream')
    if (!headers.has('Content-Disposition')) headers.set('Content-Disposition', 'attachment')
    headers.set('Content-Security-Policy', 'sandbox')
  }
  return new Response(answer.body, { status, statusText, headers })
}

const READ_ONLY = [
  "script-src 'none'",
  "object-src 'none'",
  "frame-src 'none'",
  "base-uri 'none'",
  'sandbox allow-same-origin allow-downloads allow-popups allow-popups-to-escape-sandbox allow-top-navigation-by-user-activation',
].join('; ')
