import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ShellSim } from '../../../shell/shell'
import { play, playOthers } from '../../../tests/helpers/others'

// The page learns at load whether it runs in a shell.
await import('../../../shell/shell')
const { shellSim } = window as unknown as { shellSim: ShellSim }
const { announce } = await import('../announce')
const { app } = await import('../app')
const { deviceMemory } = await import('../device')
const { $ } = await import('../dom')
const { setApiOrigin, setAuthToken } = await import('../net/origins')
const { S } = await import('../state')
const { startGates } = await import('./notif-gate')
const push = await import('./push')
const { initNativePush, pushTurnOff, syncInhousePush } = push
const { correctLater } = await import('./server-settings')

const requests = vi.fn(async (_address: string, _options: RequestInit) => Response.json({}))
// For the whole file: the phone's token may come when its test is over.
vi.stubGlobal('fetch', requests)
const asked = (): string[] => requests.mock.calls.map(([address]) => new URL(address).pathname)

beforeEach(() => {
  Object.assign(S, {
    me: { id: 1 },
    guest: false,
    gateHeld: false,
    pushInhouse: true,
    _fcmToken: undefined,
    _nativePushOn: undefined,
  })
  setApiOrigin('https://a.example')
  setAuthToken('login-1')
  shellSim.setNotifications('ask')
})
afterEach(() => {
  deviceMemory.del('push_off')
  requests.mockClear()
})

test("who comes back from the phone's settings meets the gate until notifications are on; then the phone is registered", async () => {
  const state = (): string | undefined => $('#notifGate')?.dataset.state
  startGates()
  await vi.waitFor(() => expect(state()).toBe('ask'))
  shellSim.willAnswer('denied')
  $('#notifGate button')!.click()
  await vi.waitFor(() => expect(state()).toBe('blocked'))
  $('#notifGate button')!.click()
  expect(shellSim.calls.at(-1)?.name).toBe('openNotifSettings')

  shellSim.resume()
  await vi.waitFor(() => expect(state()).toBe('ask'))
  shellSim.setNotifications('granted')
  shellSim.resume()
  await vi.waitFor(() => expect(asked()).toEqual(['/api/push/fcm/register']))
  expect($('#notifGate')).toBeNull()
  expect(S._nativePushOn).toBe(true)
})

test('a start never asks; switched off, the phone stays off until the switch asks for it', async () => {
  expect(await initNativePush()).toBe(false)
  expect(shellSim.calls.at(-1)?.name).toBe('Push.checkPermission')

  shellSim.setNotifications('granted')
  expect(await initNativePush()).toBe(true)
  await vi.waitFor(() => expect(S._fcmToken).toBeTruthy())
  await pushTurnOff()
  expect(asked().at(-1)).toBe('/api/push/fcm/unregister')
  expect(await initNativePush()).toBe(false)
})

test('switched off on a dead line, the phone is taken off the server by the next start', async () => {
  shellSim.setNotifications('granted')
  await initNativePush()
  await vi.waitFor(() => expect(asked()).toEqual(['/api/push/fcm/register']))
  const token = S._fcmToken
  requests.mockRejectedValueOnce(new TypeError('no network'))
  await pushTurnOff()
  S._fcmToken = undefined
  for (let start = 0; start < 2; start++) {
    push.rePush()
    await push.turningOff
  }
  expect(asked().slice(1)).toEqual(['/api/push/fcm/unregister', '/api/push/fcm/unregister'])
  expect(requests.mock.calls.at(-1)![1].body).toBe(JSON.stringify({ token }))
})

test('a registration that gets lost while the link stands is made again: the next link may be hours away', async () => {
  shellSim.setNotifications('granted')
  requests.mockRejectedValueOnce(new TypeError('cut'))
  vi.useFakeTimers()
  await initNativePush()
  await vi.advanceTimersByTimeAsync(600_000)
  vi.useRealTimers()
  expect(asked()).toEqual(['/api/push/fcm/register', '/api/push/fcm/register'])
})

test("the shell's poller runs with this login, and stops for a guest", () => {
  syncInhousePush()
  expect(shellSim.calls.at(-1)?.values).toEqual([true, 'https://a.example', 'login-1'])
  S.guest = true
  syncInhousePush()
  expect(shellSim.calls.at(-1)?.values).toEqual([false, '', ''])
})

test('the poller is silenced by the switch, and hears of an outage as soon as the app does', async () => {
  const told = (): unknown => shellSim.calls.findLast(({ name }) => name === 'pushInhouse')?.values
  syncInhousePush()
  await pushTurnOff()
  expect(told()).toEqual([false, '', ''])
  deviceMemory.del('push_off')

  playOthers(app)
  play(app, { THEMES: {} })
  S.pushInhouse = false
  startGates()
  setApiOrigin('https://b.example')
  correctLater(Promise.resolve({ me: S.me!, push_inhouse: true }))
  await vi.waitFor(() => expect(told()).toEqual([true, 'https://b.example', 'login-1']))
})

test.each([
  [{ chat_id: '7' }, 'chat 7'],
  [{}, ''],
])('a tapped notice %o opens "%s"', async (data, place) => {
  shellSim.setNotifications('granted')
  await initNativePush()
  let opened = ''
  announce({
    destinations: {
      openChat: (id: number) => {
        opened = `chat ${id}`
      },
    },
  })
  shellSim.tapNotification(data)
  expect(opened).toBe(place)
})
