// Wakes the devices of people who aren't looking: registrations, and the delivery of a push.
import * as webpush from 'web-push'
import type { PushPayload } from '../../src/core/pure/push-payload'
import { signedIn } from '../accounts/accounts'
import { api, control, done, Refusal } from './api'
import { bodyOf, fields, matching, maybe, oneOf, text, whole, type Check } from './checks'
import { seconds } from './clock'
import { here } from './here'
import { isPlain, pushPlainly } from './plain'
import { inFront, pages } from './realtime'
import { onSessionEnd } from '../accounts/sessions'
import { saveSoon, table, whenSaved } from './state'

export interface Subscription {
  endpoint: string
  keys: { p256dh: string; auth: string }
}

/** One device, tied to the login that registered it: a login that ends takes its pushes along. */
interface Registration {
  user_id: number
  session: string
  at: number
  web?: Subscription
  fcm?: string
  /** By chat, the newest message that it was told of, until that is over. */
  told?: Record<number, number>
}

const pushes = table('pushes', () => ({
  keys: undefined as { publicKey: string; privateKey: string } | undefined,
  devices: {} as Record<string, Registration>,
}))

function keys(): { publicKey: string; privateKey: string } {
  if (!pushes.keys) {
    pushes.keys = webpush.generateVAPIDKeys()
    saveSoon()
  }
  return pushes.keys
}
export function vapidKey(): string {
  return keys().publicKey
}

/** Browsers register with these. Anything else would let people make this server call addresses of their choice. */
const SERVICES =
  /^https:\/\/(fcm\.googleapis\.com|[\w-]+\.push\.services\.mozilla\.com|[\w.-]+\.notify\.windows\.com|[\w-]+\.push\.apple\.com)\//

function register(name: string, registration: Omit<Registration, 'at'>): void {
  pushes.devices[name] = { ...registration, at: seconds() }
}

function forget(name: string, userId: number): void {
  if (pushes.devices[name]?.user_id === userId) delete pushes.devices[name]
}

const endpoint = matching(/^https:\/\/[^\s]{1,1000}$/)
const fcmToken = text(4096, 1)

const registration = fields({
  endpoint,
  expirationTime: maybe(whole()),
  keys: fields({ p256dh: text(200, 1), auth: text(100, 1) }),
})
export const subscription: Check<Subscription> = value => {
  const { endpoint, keys } = registration(value)
  if (!SERVICES.test(endpoint) && !here.trial) throw new Refusal('این سرویسِ اعلان شناخته نیست')
  return { endpoint, keys }
}

api.post('/push/subscribe', async c => {
  const { me, login } = signedIn(c)
  const { subscription: web } = await bodyOf(c, { subscription })
  register(web.endpoint, { user_id: me.id, session: login.id, web })
  return done(c)
})
api.post('/push/unsubscribe', async c => {
  const { me } = signedIn(c)
  forget((await bodyOf(c, { endpoint })).endpoint, me.id)
  return done(c)
})
api.post('/push/fcm/register', async c => {
  const { me, login } = signedIn(c)
  const { token } = await bodyOf(c, { token: fcmToken, device: oneOf('android') })
  register(`fcm:${token}`, { user_id: me.id, session: login.id, fcm: token })
  return done(c)
})
api.post('/push/fcm/unregister', async c => {
  const { me } = signedIn(c)
  forget(`fcm:${(await bodyOf(c, { token: fcmToken })).token}`, me.id)
  return done(c)
})

onSessionEnd.push(session => {
  for (const [name, { session: tied }] of Object.entries(pushes.devices))
    if (tied === session.id) delete pushes.devices[name]
})

type Devices = [name: string, device: Registration][]
const registered = (userId: number): Devices =>
  Object.entries(pushes.devices).filter(([, { user_id }]) => user_id === userId)
const count = (devices: Devices): { web: number; fcm: number } => ({
  web: devices.filter(([, { web }]) => web).length,
  fcm: devices.filter(([, { fcm }]) => fcm).length,
})

/** How many devices of a person can be woken. */
export function devicesOf(userId: number): { web: number; fcm: number } {
  return count(registered(userId))
}
export function canWake(userId: number): boolean {
  return Object.values(devicesOf(userId)).some(Boolean)
}

/** Push services take 4096 bytes, encryption included. */
const MOST_BYTES = 3800

/** Trials read here what went out; nothing leaves the machine then. */
const outbox: { user_id: number; payload: PushPayload; devices: { web: number; fcm: number } }[] = []

/** Wakes a person's devices, unless one of their pages is in front: then it answers false. `always` is for words that no page shows. */
export function push(userId: number, payload: PushPayload, always = false): boolean {
  if (!always && inFront(userId)) return false
  if (Buffer.byteLength(JSON.stringify(payload)) > MOST_BYTES)
    payload = { ...payload, e: undefined, eb: undefined, ek: undefined }
  const devices = registered(userId)
  const { chat_id, message_id } = payload
  if (chat_id)
    for (const [, device] of devices)
      device.told = { ...device.told, [chat_id]: message_id ?? device.told?.[chat_id] ?? 0 }
  send(userId, payload, devices)
  return true
}

function send(userId: number, words: PushPayload, devices: Devices): void {
  const payload = pushPlainly(words)
  whenSaved(() => {
    if (here.trial) outbox.push({ user_id: userId, payload, devices: count(devices) })
    else for (const [name, { web }] of devices) if (web) void deliver(name, web, payload)
  })
}

/** Messages were read or deleted: their notices go from the devices that were told. Where a page runs, it hears of it by itself. */
export function takeBack(
  over: 'read' | 'deleted',
  isMeant: (userId: number, chatId: number, messageId: number) => boolean,
): void {
  if (isPlain) return
  for (const entry of Object.entries(pushes.devices)) {
    const [, { user_id, session, told = {} }] = entry
    for (const [chat, message_id] of Object.entries(told)) {
      const chat_id = Number(chat)
      if (!isMeant(user_id, chat_id, message_id)) continue
      delete told[chat_id]
      if (pages(user_id).some(page => page.session === session)) continue
      // Older background workers don't know "over" and would ring for it; that a call is over shows nothing there.
      send(user_id, { over, call_end: 'over', chat_id, message_id }, [entry])
    }
  }
}

/** Wakes a device on which nobody is signed in. */
export function wake(device: Subscription, payload: PushPayload): void {
  whenSaved(() => {
    if (here.trial) outbox.push({ user_id: 0, payload, devices: { web: 1, fcm: 0 } })
    else void deliver(device.endpoint, device, payload)
  })
}

async function deliver(name: string, device: Subscription, payload: PushPayload): Promise<void> {
  try {
    await webpush.sendNotification(device, JSON.stringify(payload), {
      vapidDetails: { subject: 'mailto:push@vesk.example', ...keys() },
      TTL: payload.call ? 45 : 86_400,
      timeout: 10_000,
      urgency: payload.call ? 'high' : 'normal',
      // What a device hasn't fetched yet gives way to the newest word about its chat.
      ...(payload.message_id && { topic: `chat-${payload.chat_id}` }),
    })
  } catch (error) {
    const status = (error as { statusCode?: number }).statusCode
    // The service says that this device is gone for good; anything else may pass.
    if (status === 404 || status === 410) {
      delete pushes.devices[name]
      saveSoon()
    }
  }
}

control.get('/pushes', c => c.json({ pushes: outbox }))
