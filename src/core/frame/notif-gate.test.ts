import { EventEmitter } from 'node:events'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { $ } from '../dom'
import { S } from '../state'
import { runNotifGate } from './notif-gate'
import { setupPush } from './push'

let permission: NotificationPermission
let answer: NotificationPermission
const requests = vi.fn(async (_address: string, _options: RequestInit) => Response.json({}))
const subscription = { endpoint: 'https://push.example/1', toJSON: () => ({ endpoint: 'https://push.example/1' }) }

beforeEach(() => {
  permission = 'default'
  Object.assign(S, { me: { id: 1 }, guest: false, gateHeld: false, appName: 'وسک', vapidKey: 'AQID' })
  vi.stubGlobal('fetch', requests)
  vi.stubGlobal('PushManager', class {})
  vi.stubGlobal('Notification', {
    get permission() {
      return permission
    },
    requestPermission: async () => (permission = answer),
  })
  Object.defineProperty(navigator, 'serviceWorker', {
    configurable: true,
    value: {
      ready: Promise.resolve({
        pushManager: { getSubscription: async () => null, subscribe: async () => subscription },
      }),
    },
  })
})
afterEach(() => {
  $('#notifGate')?.remove()
  requests.mockClear()
  vi.unstubAllGlobals()
  Reflect.deleteProperty(navigator, 'serviceWorker')
})

const gate = (): HTMLElement | null => $('#notifGate')
const press = (): void => $('#notifGate button')!.click()

test('a refusal shows the way through the browser; once allowed there, the gate lifts and the browser is subscribed', async () => {
  await runNotifGate()
  expect(gate()!.dataset.state).toBe('ask')

  answer = 'denied'
  press()
  await vi.waitFor(() => expect(gate()!.dataset.state).toBe('blocked'))
  expect(gate()!.querySelectorAll('li')).toHaveLength(3)

  press()
  await vi.waitFor(() => expect($('.toast')?.textContent).toBe('هنوز خاموش است — مراحلِ بالا را برو'))
  permission = 'granted'
  await vi.waitFor(() => expect(gate()!.querySelector('button')!.disabled).toBe(false))
  press()
  await vi.waitFor(() => expect(requests).toHaveBeenCalledOnce())
  expect(requests.mock.calls[0]![0]).toBe('/api/push/subscribe')
  expect(JSON.parse(requests.mock.calls[0]![1].body as string)).toEqual({
    subscription: { endpoint: 'https://push.example/1' },
  })
})

test('in the installed web app, which has no address bar, the way leads through the phone or its browser', async () => {
  permission = 'denied'
  vi.stubGlobal('matchMedia', (query: string) => ({ matches: query.includes('standalone') }))
  await runNotifGate()
  const [first, second] = gate()!.querySelectorAll('li')
  expect([first!.textContent, second!.textContent]).toEqual([
    expect.stringContaining('اطلاعاتِ برنامه'),
    expect.stringContaining(`${location.host} را در مرورگر باز کن`),
  ])
})

test('a worker that never gets ready does not hold the gate', async () => {
  await runNotifGate()
  Object.defineProperty(navigator, 'serviceWorker', { configurable: true, value: { ready: new Promise(() => {}) } })
  permission = 'granted'
  await runNotifGate()
  expect(gate()).toBeNull()
  permission = 'default'
  await runNotifGate()
  expect(gate()).not.toBeNull()
})

test.each([
  ['a guest', { guest: true }],
  ['somebody held at the install gate', { gateHeld: true }],
])('%s never sees it', async (_who, state) => {
  await runNotifGate()
  expect(gate()).not.toBeNull()
  Object.assign(S, state)
  await runNotifGate()
  expect(gate()).toBeNull()
})

test('a platform that knows no notifications holds nobody', async () => {
  vi.stubGlobal('Notification', undefined)
  Reflect.deleteProperty(globalThis, 'Notification')
  await runNotifGate()
  expect(gate()).toBeNull()
})

test('a device whose registration got lost is registered with the next link', async () => {
  permission = 'granted'
  const link = new EventEmitter()
  S.socket = link as unknown as typeof S.socket
  requests.mockRejectedValueOnce(new TypeError('lost'))
  await setupPush()
  requests.mockClear()
  link.emit('connect')
  await vi.waitFor(() => expect(requests).toHaveBeenCalledWith('/api/push/subscribe', expect.anything()))
  S.socket = null
})
