// For people who have lost the password and the recovery code: staff decide, and the phone that asked gets a temporary code
// that nobody else can read.
import { createHash } from 'node:crypto'
import { byUsername, type Account } from './accounts'
import { addressOf, api, control, done, Refusal } from '../ground/api'
import { attempt } from '../ground/attempts'
import { base64, bodyOf, fields, flag, matching, maybe, text } from '../ground/checks'
import { later, seconds } from '../ground/clock'
import { subscription, wake, type Subscription } from '../ground/push'
import { makeTemporaryCode } from './recovery'
import { alertStaff } from '../staff/alerts'
import { countsFor } from '../staff/needs'
import { table } from '../ground/state'

export interface HelpRequest {
  id: number
  username: string
  phone: string
  note: string
  at: number
  status: 'open' | 'done' | 'rejected'
  /** The asking phone's public key, and the hash of what it proves itself with; missing where it could make neither. */
  dev_pub?: string
  ticket_hash?: string
  web?: Subscription
  /** The code, sealed for that phone. */
  box?: string
}

const help = table('password_help', () => ({ last: 0, requests: {} as Record<number, HelpRequest> }))
const KEPT_FOR = 14 * 86_400

export function requests(): HelpRequest[] {
  for (const { id, at } of Object.values(help.requests)) if (seconds() - at > KEPT_FOR) delete help.requests[id]
  return Object.values(help.requests)
}

countsFor('recovery', () => requests().filter(({ status }) => status === 'open').length)

/** An unknown push service is no reason to leave somebody without help. */
const waking = (value: unknown): Subscription | undefined => {
  try {
    return subscription(value)
  } catch {
    return undefined
  }
}
const hex = matching(/^[0-9a-f]{64}$/)

export function askHelp(given: Omit<HelpRequest, 'id' | 'at' | 'status'>): void {
  const id = ++help.last
  help.requests[id] = { ...given, id, at: seconds(), status: 'open' }
}

// Answers the same whether or not there is such an account.
api.post('/password/help', async c => {
  const { push, ...given } = await bodyOf(c, {
    username: text(100, 1),
    phone: text(40, 1),
    note: text(1000),
    dev_pub: maybe(base64(91)),
    ticket_hash: maybe(hex),
    push: maybe(fields({ web: waking })),
  })
  attempt({ [`help:${addressOf(c)}`]: 20 }, 60)
  // Asked for again, because the answer got lost or staff take long. What was corrected since then holds.
  const before = given.ticket_hash && requests().find(({ ticket_hash }) => ticket_hash === given.ticket_hash)
  if (before) {
    if (before.status === 'open') Object.assign(before, { phone: given.phone, note: given.note, at: seconds() })
    return done(c)
  }
  askHelp({ ...given, web: push?.web })
  alertStaff('بازیابی رمز', `@${given.username} رمزش را گم کرده`)
  return done(c)
})

api.post('/password/help/status', async c => {
  const { ticket } = await bodyOf(c, { ticket: hex })
  const hash = createHash('sha256').update(ticket).digest('hex')
  const request = requests().find(({ ticket_hash }) => ticket_hash === hash)
  if (!request) return c.json({ status: 'unknown' })
  const { status, box, username } = request
  return c.json(status !== 'done' ? { status } : box ? { status, box, username } : { status: 'done_manual' })
})

/** Seals a text for the phone that holds the other half of this key. */
async function sealFor(dev_pub: string, words: string): Promise<string> {
  const curve = { name: 'ECDH', namedCurve: 'P-256' }
  const phone = await crypto.subtle.importKey('spki', Buffer.from(dev_pub, 'base64'), curve, false, [])
  const once = await crypto.subtle.generateKey(curve, true, ['deriveKey'])
  const key = await crypto.subtle.deriveKey(
    { name: 'ECDH', public: phone },
    once.privateKey,
    { name: 'AES-GCM', length: 256 },
    false,
    ['encrypt'],
  )
  const iv = crypto.getRandomValues(new Uint8Array(12))
  const plain = (bytes: ArrayBuffer | Uint8Array): string => Buffer.from(bytes as ArrayBuffer).toString('base64')
  return JSON.stringify({
    eph: plain(await crypto.subtle.exportKey('spki', once.publicKey)),
    iv: plain(iv),
    ct: plain(await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, Buffer.from(words))),
  })
}

/** Whose help is asked for; the name may be mistyped. */
export function accountFor({ username }: HelpRequest): Account | undefined {
  return byUsername(username.trim().replace(/^@/, ''))
}

export interface Decision {
  delivered: boolean
  code?: string
}

async function issue(request: HelpRequest, account: Account): Promise<Decision> {
  const code = await makeTemporaryCode(account)
  // A key that isn't one is as good as none.
  request.box =
    request.dev_pub && request.ticket_hash ? await sealFor(request.dev_pub, code).catch(() => undefined) : undefined
  request.username = account.username
  if (request.web) wake(request.web, { title: 'حسابت تأیید شد', body: 'اپ را باز کن و رمزِ تازه‌ات را بساز' })
  return { delivered: !!request.box, code }
}

/** No code stands on the disk. Staff whose answer got lost can ask again for a while. */
const decided = new Map<number, { approve: boolean; decision: Promise<Decision> }>()
const TOLD_FOR_MS = 15 * 60_000

/** What staff decide. The code comes back too, for whoever calls because it hasn't reached their phone. */
export async function decideHelp(request: HelpRequest, approve: boolean): Promise<Decision> {
  const before = decided.get(request.id)
  if (before?.approve === approve) return before.decision
  if (request.status !== 'open') throw new Refusal('دربارهٔ این درخواست تصمیم گرفته شده', 409)
  const account = accountFor(request)
  if (approve && !account) throw new Refusal('چنین حسابی نیست', 404)
  request.status = approve ? 'done' : 'rejected'
  const decision = approve ? issue(request, account!) : Promise.resolve({ delivered: false })
  decided.set(request.id, { approve, decision })
  later(TOLD_FOR_MS, () => decided.delete(request.id))
  return decision
}

control.post('/password-help', async c => {
  const { username, approve } = await bodyOf(c, { username: text(100), approve: flag })
  const request = requests().findLast(
    one => one.status === 'open' && one.username.toLowerCase() === username.toLowerCase(),
  )
  if (!request) throw new Refusal('چنین درخواستی نیست', 404)
  return c.json(await decideHelp(request, approve))
})
