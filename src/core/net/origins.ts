// Where the server is: the page's own origin in a browser, the first of several that answers inside the shell.
import { deviceMemory } from '../device'
import { writeKeyStore } from '../pure/db'
import { isPage } from '../pure/foreign-page'
import { mediaPath, OWN_ASSET } from '../safe'
import { NATIVE, nativeConfig } from '../shell'
import { S } from '../state'
import { awaited } from './awaited'

const TOKEN = 'vesk_tok'
const ORIGINS = 'vesk_origins'
const ANSWERED = 'vesk_origin'
const PROBE_MS = 6000

/** The service's public web address, for links out of a shell that knows no server at all. */
const PUBLIC_WEB = (import.meta.env.VITE_PUBLIC_ORIGIN as string | undefined) || 'https://vesk.example'
export const PUBLIC_HOST: string = new URL(PUBLIC_WEB).host

/** Scheme, host and port with nothing after them: https, or http on this very machine. */
function isOrigin(value: unknown): value is string {
  return (
    typeof value === 'string' &&
    /^(https:\/\/[a-z0-9.-]+|http:\/\/(localhost|[a-z0-9.-]+\.localhost|127\.0\.0\.1))(:\d+)?$/i.test(value)
  )
}

/** The origins that the server listed on an earlier start. */
export function savedOrigins(): string[] {
  const saved = deviceMemory.json<unknown>(ORIGINS)
  return Array.isArray(saved) ? saved.filter(isOrigin) : []
}

/** Keeps the server's list for the next start; a list without one usable origin leaves the old one. */
export function rememberOrigins(list: unknown): void {
  const usable = Array.isArray(list) ? list.map(String).filter(isOrigin).slice(0, 6) : []
  if (usable.length) deviceMemory.setJson(ORIGINS, usable)
}

/** The server's other addresses, newest knowledge first. */
export function altOrigins(): string[] {
  return [...new Set([...(S.accessOrigins ?? []), ...savedOrigins()])].filter(
    origin => isOrigin(origin) && origin !== location.origin,
  )
}

const shellOrigins = nativeConfig().origins ?? []
/** The candidates; each search adds what the server has named meanwhile. */
export const API_ORIGINS: string[] = shellOrigins.length ? [...new Set([...shellOrigins, ...savedOrigins()])] : ['']
/** The one that has answered last: others may be blocked here. */
const lastToAnswer = (): string =>
  API_ORIGINS.find(origin => origin === deviceMemory.get(ANSWERED)) ?? API_ORIGINS[0] ?? ''
/** The origin in use; empty is the page's own. */
export let API_ORIGIN: string = lastToAnswer()
/** What was asked where nothing gets through is asked again here. */
export function setApiOrigin(origin: string): void {
  if (origin === API_ORIGIN) return
  const before = API_ORIGIN
  const begun = [...awaited.writes]
  API_ORIGIN = origin
  for (const leave of awaited.reads) leave()
  // The other one may only have been quicker: an order takes its time, and goes on where somebody answers.
  if (begun.length)
    void answers(before).then(yes => {
      if (!yes) for (const leave of begun) if (awaited.writes.has(leave)) leave()
    })
}

const isServer = (answer: Response): boolean => answer.ok && !isPage(answer)

/** Takes the first candidate that answers; when none does, as in an outage, the one that did before it, and the answer is false. */
export async function pickApiOrigin(): Promise<boolean> {
  if (!NATIVE) {
    setApiOrigin('')
    return true
  }
  API_ORIGINS.push(...altOrigins().filter(origin => !API_ORIGINS.includes(origin)))
  const answered = await firstToAnswer(API_ORIGINS, {}, isServer)
  if (answered) deviceMemory.set(ANSWERED, answered)
  setApiOrigin(answered ?? lastToAnswer())
  mirrorNativeToSW()
  return !!answered
}

/** Another address of the server that this network lets through, or empty text. */
export async function reachableAltOrigin(): Promise<string> {
  const origins = altOrigins()
  if (!origins.length || !isSecureContext) return ''
  // Any answer proves that the way is open, also one that this page may not read.
  return (await firstToAnswer(origins, { mode: 'no-cors', credentials: 'omit', cache: 'no-store' }, () => true)) ?? ''
}

/** Whether the server answers there: neither a filter nor a gateway in its place. */
export async function answers(origin: string): Promise<boolean> {
  return (await firstToAnswer([origin], { method: 'HEAD', cache: 'no-store' }, isServer)) !== undefined
}

async function firstToAnswer(
  origins: string[],
  request: RequestInit,
  counts: (answer: Response) => boolean,
): Promise<string | undefined> {
  const race = new AbortController()
  const limit = setTimeout(() => race.abort(), PROBE_MS)
  try {
    return await Promise.any(
      origins.map(async origin => {
        const answer = await fetch(`${origin}/api/config`, { ...request, signal: race.signal })
        if (!counts(answer)) throw new Error(`${origin} answered ${answer.status}`)
        return origin
      }),
    )
  } catch {
    return undefined /* none answered in time */
  } finally {
    clearTimeout(limit)
    race.abort()
  }
}

/** A full phone holds it as long as this page. */
let unkept = ''
/** The session's token inside the shell; a browser's session rides on the server's cookie. */
export function authToken(): string {
  return NATIVE ? unkept || (deviceMemory.get(TOKEN) ?? '') : ''
}

export function setAuthToken(token: string): void {
  if (!NATIVE || !token) return
  unkept = deviceMemory.set(TOKEN, token) ? '' : token
  // The new token couldn't be stored. The old one goes, or the next start would be the earlier account's.
  if (unkept) deviceMemory.del(TOKEN)
  mirrorNativeToSW()
}

export function clearAuthToken(): void {
  unkept = ''
  deviceMemory.del(TOKEN)
}

/** Tells the background worker where media are and with which token: their elements can't send headers. */
export function mirrorNativeToSW(): void {
  if (!NATIVE) return
  writeKeyStore({ apiOrigin: API_ORIGIN, apiOrigins: API_ORIGINS, authTok: authToken() }).catch(reason =>
    console.warn('[net] key database', reason),
  )
}

/** The address of a path on the server, for markup and raw requests. */
export function srv(path: string): string {
  if (!NATIVE || typeof path !== 'string' || !path.startsWith('/') || OWN_ASSET.test(path)) return path
  const token = authToken()
  if (!path.startsWith('/uploads/') || !token) return API_ORIGIN + path
  const file = path.split('#', 1)[0]!
  if (/[?&]token=/.test(file)) return API_ORIGIN + path
  // Before the fragment, or it would never be sent.
  return `${API_ORIGIN}${file}${file.includes('?') ? '&' : '?'}token=${encodeURIComponent(token)}${path.slice(file.length)}`
}

/** The same for a picture or a film that others have named; empty for one that isn't the service's own. */
export const mediaSrv = (path: unknown): string => srv(mediaPath(path) ?? '')

/** The front of every link that must open in a real browser. */
export function PUBLIC_ORIGIN(): string {
  return NATIVE ? API_ORIGIN || API_ORIGINS[0] || PUBLIC_WEB : location.origin
}
