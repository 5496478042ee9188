// For tests: a server of their own, and people who ask it.
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { io, type Socket } from 'socket.io-client'
import { afterAll, beforeAll } from 'vitest'
import type { OwnRecord } from '../accounts/accounts'
import './files'
import { here } from './here'
import '../accounts/keys'
import './push'
import { start, type Running } from './server'
import '../accounts/sign-in'

let running: Running
const links: Socket[] = []

/** Runs a server for this test file; the subsystem under test only has to be imported. */
export function trialServer(): void {
  beforeAll(async () => {
    running = await start({ port: 0, data: await mkdtemp(join(tmpdir(), 'vesk-')), out: 'public', trial: true })
  })
  afterAll(async () => {
    for (const link of links) link.disconnect()
    await running.stop()
    await rm(here.data, { recursive: true })
  })
}

/** Stops it and starts another one on what the first has saved. */
export async function restart(options: Partial<typeof here> = {}): Promise<void> {
  await running.stop()
  running = await start({ port: 0, ...options })
}

export const origin = (): string => `http://localhost:${here.port}`

export interface Answer<T> {
  status: number
  headers: Headers
  body: T
}
interface Question {
  as?: { token: string }
  body?: unknown
  headers?: Record<string, string>
}

/** `ask('POST /login', { body })`: an API request, its answer read as JSON. */
export async function ask<T = Record<string, unknown>>(
  what: string,
  { as, body, headers }: Question = {},
): Promise<Answer<T>> {
  const [method, path] = what.split(' ') as [string, string]
  const raw = body instanceof FormData || body instanceof Uint8Array
  const answer = await fetch(`${origin()}${path.startsWith('/_control') ? '' : '/api'}${path}`, {
    method,
    body: body === undefined ? undefined : raw ? (body as BodyInit) : JSON.stringify(body),
    headers: {
      ...(!raw && { 'Content-Type': 'application/json' }),
      ...(as && { Authorization: `Bearer ${as.token}` }),
      ...headers,
    },
  })
  const text = await answer.text()
  return { status: answer.status, headers: answer.headers, body: (text.startsWith('{') ? JSON.parse(text) : text) as T }
}

export interface Newcomer {
  token: string
  user: OwnRecord
}
export const PASSWORD = 'correct horse 12'

let people = 0

export async function newcomer(username: string): Promise<Newcomer> {
  const phone = `+98912${1_000_000 + ++people}`
  return (
    await ask<Newcomer>('POST /register', { body: { username, password: PASSWORD, display_name: username, phone } })
  ).body
}

/** A connected page of somebody; rejects with the server's refusal. */
export function connect(who: { token: string }, auth: Record<string, unknown> = {}): Promise<Socket> {
  const link = io(origin(), { auth: { token: who.token, ...auth }, forceNew: true, reconnection: false })
  links.push(link)
  return new Promise((resolve, reject) => {
    link.once('connect', () => resolve(link))
    link.once('connect_error', reject)
  })
}
