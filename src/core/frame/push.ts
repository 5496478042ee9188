// Registers this device for pushes: through the browser, through the phone's push service, through the shell's own poller.
import { deviceMemory } from '../device'
import { api } from '../net/api'
import { API_ORIGIN, authToken } from '../net/origins'
import { once } from '../once'
import { fromBase64Url } from '../pure/bytes'
import { wayOf, type Notice } from '../pure/destinations'
import { NATIVE, plugin, shell, shellOffers } from '../shell'
import { S, signedIn } from '../state'
import { follow } from './destinations'

const OFF_KEY = 'push_off'

/** Pushes are switched off on this device. */
export function pushOff(): boolean {
  return deviceMemory.get(OFF_KEY) === '1'
}

function post(path: string, body: Record<string, unknown>): Promise<unknown> {
  return api(path, { method: 'POST', body })
}

/** Subscribes the browser. It never asks for permission, and notices inside the app work without it. */
export async function setupPush(): Promise<void> {
  if (pushOff() || !S.vapidKey || !('serviceWorker' in navigator) || !('PushManager' in globalThis)) return
  if (!('Notification' in globalThis) || Notification.permission !== 'granted') return
  try {
    const { pushManager } = await navigator.serviceWorker.ready
    const subscription =
      (await pushManager.getSubscription()) ??
      (await pushManager.subscribe({ userVisibleOnly: true, applicationServerKey: fromBase64Url(S.vapidKey) }))
    await post('/push/subscribe', { subscription: subscription.toJSON() })
  } catch {
    registerLater()
  }
}

const AGAIN_MS = 300_000
let again: ReturnType<typeof setTimeout> | undefined

/** The push service or the server was out of reach: the next link may come by a better way. But this one may last for hours. */
function registerLater(): void {
  S.socket?.off('connect', rePush).once('connect', rePush)
  clearTimeout(again)
  again = setTimeout(rePush, AGAIN_MS)
}

/** Registers the phone; true when its push service took the registration. Only an interactive call asks for permission. */
export async function initNativePush(interactive = false): Promise<boolean> {
  const push = plugin('Push')
  if (!push || (!interactive && pushOff())) return false
  try {
    once('push events', () => {
      push.on('token', token => {
        void keepToken(token.value)
      })
      push.on('error', registerLater)
      push.on('tapped', tap => {
        openTapped(tap.notification?.data ?? {})
      })
    })
    let { receive } = await push.checkPermission()
    if (receive !== 'granted' && interactive) receive = (await push.requestPermission()).receive
    if (receive !== 'granted') return false
    await push.register()
    return (S._nativePushOn = true)
  } catch {
    return false /* a phone without the platform's push service */
  }
}

async function keepToken(token: string): Promise<void> {
  S._fcmToken = token
  // A token may come long after it was asked for, when pushes have been switched off since.
  if (pushOff()) return
  await post('/push/fcm/register', { token, device: 'android' }).catch(registerLater)
}

function openTapped(notice: Notice): void {
  const way = wayOf(notice)
  if (way) void follow(way.message, way.value)
}

/** The shell's poller asks the server for notices when the phone's push service can't be reached. */
export function syncInhousePush(): void {
  if (!NATIVE || !shellOffers('pushInhouse')) return
  const token = authToken()
  if (S.pushInhouse && !pushOff() && signedIn() && token && API_ORIGIN) shell('pushInhouse', true, API_ORIGIN, token)
  else shell('pushInhouse', false, '', '')
}

/** The browser's registration for pushes, if it has one. `ready` would wait for ever where no worker is registered. */
export async function pushSubscription(): Promise<PushSubscription | null | undefined> {
  return (await navigator.serviceWorker?.getRegistration())?.pushManager?.getSubscription()
}

/** Takes the registrations off this device; gives the browser subscription's address, which the server still has to forget. */
export async function dropPush(): Promise<string | undefined> {
  try {
    await plugin('Push')?.unregister?.()
  } catch {
    /* the server drops the token as well */
  }
  let endpoint: string | undefined
  try {
    const subscription = await pushSubscription()
    endpoint = subscription?.endpoint
    await subscription?.unsubscribe()
  } catch {
    /* the server drops the address as well */
  }
  return endpoint
}

/** What the server may still know of this device while pushes are off. */
const LEFT_KEY = 'push_off_left'
/** Settles once pushes are off. Whoever switches them on again waits for that. */
export let turningOff: Promise<void> = Promise.resolve()

export function pushTurnOff(): Promise<void> {
  deviceMemory.set(OFF_KEY, '1')
  S._nativePushOn = false
  syncInhousePush()
  return (turningOff = takeOff())
}

/** Cut short by a dying link or a killed app, it is done again with the next link or start. */
async function takeOff(): Promise<void> {
  const left = deviceMemory.json<{ endpoint?: string; token?: string }>(LEFT_KEY) ?? {}
  if (S._fcmToken) left.token = S._fcmToken
  deviceMemory.setJson(LEFT_KEY, left)
  const endpoint = await dropPush()
  if (endpoint) left.endpoint = endpoint
  deviceMemory.setJson(LEFT_KEY, left)
  try {
    await Promise.all([
      left.endpoint && post('/push/unsubscribe', { endpoint: left.endpoint }),
      left.token && post('/push/fcm/unregister', { token: left.token }),
    ])
    deviceMemory.del(LEFT_KEY)
  } catch {
    registerLater()
  }
}

/** Registers at each start and sign-in, and at once where the server has dropped what it can't tie to the current login. */
export function rePush(): void {
  if (!signedIn()) return
  if (pushOff()) {
    if (deviceMemory.get(LEFT_KEY)) void pushTurnOff()
    return
  }
  void setupPush()
  void initNativePush()
}
