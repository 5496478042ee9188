// Who is signed in where. A browser holds its login in a cookie that no script can read, the Android shell as a token.
import { createHash, randomBytes } from 'node:crypto'
import { getCookie, setCookie } from 'hono/cookie'
import { addressOf, type Asked } from '../ground/api'
import { seconds } from '../ground/clock'
import { comesFrom } from '../ground/cross-origin'
import { here } from '../ground/here'
import { saveSoon, table } from '../ground/state'

export interface Session {
  /** The token's hash: nobody can sign in with what the file holds. */
  id: string
  user_id: number
  /** The browser's own description of itself. */
  device: string
  ip: string
  /** When its owner last proved here who they are: by signing in, or with the password since. */
  proven: number
  last_active: number
  /** The same browser's former login. It ends once this one is used: the answer that brings the cookie may get lost. */
  replaces?: string
  /** No request has come with this login yet. If the answer with its cookie or token got lost, none ever will. */
  unused?: true
}

const sessions = table('sessions', (): Record<string, Session> => ({}))
const UNUSED_FOR = 180 * 86_400

/** Called with each login that ends, whatever ended it. */
export const onSessionEnd: ((session: Session) => void)[] = []

/** Cookies know no ports: servers beside each other on this machine need names of their own. */
export const cookieName = (): string => `vesk_${here.port}`

const hashOf = (token: string): string => createHash('sha256').update(token).digest('hex')

/** The login behind a token; none when it has ended. */
export function sessionOf(token: string | undefined): Session | undefined {
  if (!token) return undefined
  const session = sessions[hashOf(token)]
  if (!session) return undefined
  if (seconds() - session.last_active > UNUSED_FOR) {
    endSession(session)
    return undefined
  }
  const former = session.replaces && sessions[session.replaces]
  delete session.replaces
  delete session.unused
  if (former) endSession(former)
  if (seconds() - session.last_active >= 60) {
    session.last_active = seconds()
    saveSoon()
  }
  return session
}

function tokenOf(c: Asked): string | undefined {
  const bearer = c.req.header('Authorization')?.match(/^Bearer (\S+)$/)?.[1]
  // Another site's page may send its visitor's cookie along, but never acts in their name.
  return bearer ?? (comesFrom(c) === 'elsewhere' ? undefined : getCookie(c, cookieName()))
}
/** The login with which somebody asks. */
export const loginOf = (c: Asked): Session | undefined => sessionOf(tokenOf(c))

/** Logins that were ended from another device, by the token's hash. */
const endedElsewhere = table('ended_elsewhere', (): Record<string, { user_id: number; at: number }> => ({}))
/** Whose login this device had, if somebody has ended it from elsewhere: what lies there of theirs must go. */
export const lostLoginOf = (c: Asked): { user_id: number; at: number } | undefined =>
  endedElsewhere[hashOf(tokenOf(c) ?? '')]

/**
 * Signs somebody in and gives the token that the answer carries. Our own pages get the cookie and, because they only
 * ask whether there is a token, a word in its place: a token that no script sees can't be stolen by one.
 */
export function beginSession(c: Asked, userId: number): string {
  const from = comesFrom(c)
  const before = from === 'own page' ? sessionOf(getCookie(c, cookieName())) : undefined
  // An earlier sign-in of this browser whose cookie never arrived ends now.
  if (before) for (const one of Object.values(sessions)) if (one.replaces === before.id) endSession(one)
  const token = randomBytes(32).toString('base64url')
  const id = hashOf(token)
  const at = seconds()
  sessions[id] = {
    id,
    user_id: userId,
    device: (c.req.header('User-Agent') ?? '').slice(0, 300),
    ip: addressOf(c),
    proven: at,
    last_active: at,
    unused: true,
    ...(before && { replaces: before.id }),
  }
  if (from !== 'elsewhere')
    setCookie(c, cookieName(), token, { httpOnly: true, sameSite: 'Strict', path: '/', maxAge: UNUSED_FOR })
  return from === 'own page' ? 'cookie' : token
}

/** Its browser keeps the cookie, which opens nothing any more: an answer that takes it away may come late, and would take the next login's. */
export function endSession(session: Session): void {
  if (!sessions[session.id]) return
  delete sessions[session.id]
  saveSoon()
  for (const told of onSessionEnd) told(session)
}

export function sessionsOf(userId: number): Session[] {
  return Object.values(sessions)
    .filter(session => session.user_id === userId)
    .sort((a, b) => b.last_active - a.last_active)
}

/** Ends every login of a person, or every one but this. Gives how many. */
export function endSessionsOf(userId: number, except?: Session): number {
  const others = sessionsOf(userId).filter(session => session.id !== except?.id)
  const at = seconds()
  for (const [id, ended] of Object.entries(endedElsewhere)) if (at - ended.at > UNUSED_FOR) delete endedElsewhere[id]
  for (const session of others) {
    endedElsewhere[session.id] = { user_id: userId, at }
    endSession(session)
  }
  return others.length
}
