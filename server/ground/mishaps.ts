// What goes wrong on a bad day, on demand. Only trials and tests can ask for it.
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response'
import type { MiddlewareHandler } from 'hono'
import { setTimeout as wait } from 'node:timers/promises'
import { control, done, Refusal, type Asked, type Web } from './api'
import { bodyOf, id, matching, maybe, oneOf, text, whole, type Read } from './checks'

const shape = {
  /** Begins a REST path such as "/api/login", or is a realtime event's name. */
  path: text(200, 1),
  /** What this person would be told gets lost, not what comes in. */
  to: maybe(id),
  method: maybe(matching(/^[A-Z]+$/)),
  /** "lose": never arrives. "mute": the work is done, its answer gets lost. */
  kind: oneOf('delay', 'refuse', 'lose', 'mute'),
  ms: maybe(whole()),
  status: maybe(whole(400, 599)),
  error: maybe(text(500)),
  /** How often; without it until the mishaps are cleared. */
  times: maybe(whole(1)),
}
type Mishap = Read<typeof shape>

let mishaps: Mishap[] = []
/** "silent": packets vanish, as in a shutdown. "closed": every connection is refused at once. */
let dark: 'silent' | 'closed' | undefined

export function isDark(): boolean {
  return !!dark
}

/** Called when the server goes dark, to end what is still connected. */
export const onDark: (() => void)[] = []

/** The mishap that hits this request or event, if one was asked for. */
function strike(path: string, method?: string, to?: number): Mishap | undefined {
  const mishap = mishaps.find(
    one => path.startsWith(one.path) && one.to === to && (!one.method || one.method === method),
  )
  if (mishap?.times && !--mishap.times) mishaps = mishaps.filter(one => one !== mishap)
  return mishap
}

function refusal({ error, status }: Mishap): Refusal {
  return new Refusal(error ?? 'خطای آزمایشی', status ?? 500)
}

function hangUp(c: Asked): Response {
  c.env.incoming.socket.destroy()
  return RESPONSE_ALREADY_SENT
}

/** Requests that vanished. Their connections would go on waiting once there is light again. */
const swallowed: Asked[] = []

export const darkness: MiddlewareHandler<Web> = async (c, next) => {
  if (dark !== 'silent') return dark ? hangUp(c) : next()
  swallowed.push(c)
  return RESPONSE_ALREADY_SENT
}

function turn(how?: typeof dark): void {
  dark = how
  if (dark) for (const told of onDark) told()
  else for (const c of swallowed.splice(0)) hangUp(c)
}

export const badLuck: MiddlewareHandler<Web> = async (c, next) => {
  const mishap = strike(c.req.path, c.req.method)
  if (mishap?.kind === 'lose') return hangUp(c)
  if (mishap?.kind === 'refuse') throw refusal(mishap)
  if (mishap?.kind === 'delay') await wait(mishap.ms ?? 0)
  await next()
  if (mishap?.kind === 'mute') c.res = hangUp(c)
}

/** The same for a realtime event: gives its acknowledgement, or nothing when that must not go out. */
export async function unluckyEvent<T>(event: string, work: () => Promise<T>): Promise<T | undefined> {
  const mishap = strike(event)
  if (mishap?.kind === 'lose') return undefined
  if (mishap?.kind === 'refuse') throw refusal(mishap)
  if (mishap?.kind === 'delay') await wait(mishap.ms ?? 0)
  const answer = await work()
  return mishap?.kind === 'mute' ? undefined : answer
}

/** Whether this person never hears of the event. */
export function isUnheard(event: string, to: number): boolean {
  return !!strike(event, undefined, to)
}

control.post('/mishaps', async c => {
  mishaps.push(await bodyOf(c, shape))
  return done(c)
})
control.delete('/mishaps', c => {
  mishaps = []
  turn()
  return done(c)
})
control.post('/dark', async c => {
  turn((await bodyOf(c, { how: maybe(oneOf('silent', 'closed')) })).how)
  return done(c)
})
