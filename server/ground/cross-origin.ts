// Which pages may ask this server, and in whose name.
import { cors } from 'hono/cors'
import type { Asked } from './api'

/** The simulated Android shell's page: the same port, yet another origin, as on a phone. */
const SHELL = /^http:\/\/shell\.localhost(:\d+)?$/
export function shellOrigin(origin: string): boolean {
  return SHELL.test(origin)
}
export function onShellHost(host: string | undefined): boolean {
  return SHELL.test(`http://${host ?? ''}`)
}

/** A page of another origin has no cookie here: it brings its token along. */
export const crossOrigin = cors({
  origin: origin => (shellOrigin(origin) ? origin : null),
  allowMethods: ['GET', 'POST', 'PUT', 'PATCH', 'DELETE'],
  allowHeaders: ['Authorization', 'Content-Type', 'Range', 'X-App-Version', 'X-Client-Caps'],
  exposeHeaders: ['Content-Range', 'Content-Disposition', 'Date'],
  maxAge: 600,
})

/** Browsers name the page's origin with everything that changes something; tools name none. */
export function originKind(origin: string | undefined, host: string | undefined): 'own page' | 'elsewhere' | 'unnamed' {
  if (!origin) return 'unnamed'
  return /^https?:\/\/(.+)$/.exec(origin)?.[1] === host ? 'own page' : 'elsewhere'
}

export function comesFrom(c: Asked): ReturnType<typeof originKind> {
  return originKind(c.req.header('Origin'), c.req.header('Host'))
}
