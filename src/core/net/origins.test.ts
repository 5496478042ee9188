import { afterEach, beforeEach, expect, test, vi } from 'vitest'

// This page runs inside the shell, which knows two servers.
vi.hoisted(() => {
  Object.assign(globalThis, { __VESK_NATIVE__: { origins: ['https://one.example', 'https://two.example'] } })
})

import { deviceMemory } from '../device'
import '../frame/other-address'
import { readKeyStore } from '../pure/db'
import { S } from '../state'
import { api } from './api'
import { wireMediaAddresses } from './media-address'
import {
  API_ORIGIN,
  PUBLIC_ORIGIN,
  altOrigins,
  authToken,
  clearAuthToken,
  pickApiOrigin,
  reachableAltOrigin,
  rememberOrigins,
  savedOrigins,
  setApiOrigin,
  setAuthToken,
  srv,
} from './origins'

const never = (_address: string, options?: RequestInit): Promise<Response> =>
  new Promise((_resolve, reject) => options!.signal!.addEventListener('abort', () => reject(new Error('aborted'))))
const server = vi.fn<(address: string, options?: RequestInit) => Promise<Response>>()

beforeEach(() => {
  vi.stubGlobal('fetch', server)
  vi.stubGlobal('isSecureContext', true)
  clearAuthToken()
  setApiOrigin('https://one.example')
})
afterEach(() => {
  vi.useRealTimers()
})

test.each([
  ['/uploads/a.mp4#t=0.1', 'https://one.example/uploads/a.mp4?token=a%2Bb#t=0.1'],
  ['/uploads/a.jpg?w=80', 'https://one.example/uploads/a.jpg?w=80&token=a%2Bb'],
  ['/uploads/a.jpg?token=old#x', 'https://one.example/uploads/a.jpg?token=old#x'],
  ['/api/x', 'https://one.example/api/x'],
  ['data:image/png,', 'data:image/png,'],
  ['/gifs/heart-pulse.svg', '/gifs/heart-pulse.svg'],
])('%s leads to %s', (path, address) => {
  setAuthToken('a+b')
  expect(srv(path)).toBe(address)
})

test('a path needs no token while nobody is signed in', () => {
  expect(srv('/uploads/a.jpg')).toBe('https://one.example/uploads/a.jpg')
})

test('the first server that answers well is taken, and the background worker hears of it', async () => {
  server.mockImplementation((address, options) =>
    address.startsWith('https://two') ? Promise.resolve(new Response('{}')) : never(address, options),
  )
  setAuthToken('secret')
  await pickApiOrigin()
  expect([API_ORIGIN, PUBLIC_ORIGIN()]).toEqual(['https://two.example', 'https://two.example'])
  await vi.waitFor(async () =>
    expect([await readKeyStore('apiOrigin'), await readKeyStore('authTok')]).toEqual(['https://two.example', 'secret']),
  )
  // The next start may be on the same network, and must not wait for the blocked one again.
  vi.resetModules()
  expect((await import('./origins')).API_ORIGIN).toBe('https://two.example')
})

test.each([
  ['the first', null, 'https://one.example'],
  ['the one that answered before an outage', 'https://two.example', 'https://two.example'],
])('when none answers well, %s is kept after six seconds', async (_, before, kept) => {
  localStorage.clear()
  if (before) localStorage.setItem('vesk_origin', before)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  server.mockImplementation((address, options) =>
    address.startsWith('https://two') ? Promise.resolve(new Response('', { status: 502 })) : never(address, options),
  )
  setApiOrigin('https://three.example')
  const picked = pickApiOrigin()
  await vi.advanceTimersByTimeAsync(5999)
  expect(API_ORIGIN).toBe('https://three.example')
  await vi.advanceTimersByTimeAsync(1)
  await picked
  expect(API_ORIGIN).toBe(kept)
})

test('only plain origins are remembered, six at most, and nothing useful replaces nothing', () => {
  const good = [
    'https://a.example',
    'https://b.example:8443',
    'http://shell.localhost:3000',
    'http://127.0.0.1:3000',
    'https://e.example',
    'https://f.example',
    'https://g.example',
  ]
  const bad = [
    'https://a.example/',
    'https://a.example/path',
    'http://a.example',
    'https://user@a.example',
    'javascript:1',
    'http://localhost.evil.example',
    5,
    null,
  ]
  rememberOrigins([...bad, ...good])
  expect(savedOrigins()).toEqual(good.slice(0, 6))
  rememberOrigins(bad)
  rememberOrigins('https://a.example')
  expect(savedOrigins()).toHaveLength(6)
  deviceMemory.set('vesk_origins', '{broken')
  expect(savedOrigins()).toEqual([])
})

test('a mirror is offered only when it has answered', async () => {
  S.accessOrigins = ['https://mirror.example', location.origin, 'https://mirror.example', 'https://dead.example']
  expect(altOrigins()).toEqual(['https://mirror.example', 'https://dead.example'])
  server.mockImplementation(async address => {
    if (address.startsWith('https://dead')) throw new TypeError('filtered')
    return Response.error() // what a page sees of an answer it may not read: no status
  })
  expect(await reachableAltOrigin()).toBe('https://mirror.example')
  server.mockRejectedValue(new TypeError('filtered'))
  expect(await reachableAltOrigin()).toBe('')
})

test('a medium with a bare path is sent to the server once, before its own handlers hear of the failure', () => {
  wireMediaAddresses()
  setAuthToken('t')
  const picture = document.body.appendChild(new Image())
  const ownHandler = vi.fn()
  picture.addEventListener('error', ownHandler)
  const fail = (path?: string): void => {
    if (path) picture.setAttribute('src', path)
    picture.dispatchEvent(new Event('error'))
  }
  fail('/uploads/a.jpg')
  expect([picture.getAttribute('src'), ownHandler.mock.calls.length]).toEqual([
    'https://one.example/uploads/a.jpg?token=t',
    0,
  ])
  fail()
  fail('/uploads/a.jpg')
  fail('/icons/a.png')
  expect(ownHandler).toHaveBeenCalledTimes(3)
})

test('a guest whose address was blocked meanwhile gets through by another one at the next tap', async () => {
  S.guest = true
  server.mockImplementation(address =>
    address.startsWith('https://two') ? Promise.resolve(Response.json({})) : Promise.reject(new TypeError('blocked')),
  )
  await expect(api('/login', { method: 'POST' })).rejects.toThrow('اتصال')
  await vi.waitFor(() => expect(API_ORIGIN).toBe('https://two.example'))
  await api('/login', { method: 'POST' })
  S.guest = false
})

test.each([
  ['no longer answers', false],
  ['still answers', true],
])('what changes something leaves an address that %s: %s', async (_, alive) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  server.mockImplementation((address, options) =>
    options?.method === 'HEAD' && alive ? Promise.resolve(Response.json({})) : never(address, options),
  )
  const ended = vi.fn()
  const order = api('/orders', { method: 'POST' }).catch(ended)
  setApiOrigin('https://two.example')
  await vi.advanceTimersByTimeAsync(7000)
  expect(ended).toHaveBeenCalledTimes(alive ? 0 : 1)
  await vi.advanceTimersByTimeAsync(75_000)
  await order
  expect(server.mock.calls.filter(([address]) => address.endsWith('/orders'))).toHaveLength(1)
  server.mockClear()
})

test('with a living link too, a request without an answer is asked for again where the server answers', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  Object.assign(S, { me: { id: 1 }, guest: false, socket: { connected: true } })
  server.mockImplementation((address, options) =>
    address.startsWith('https://two') ? Promise.resolve(Response.json({ here: true })) : never(address, options),
  )
  const wallet = api('/wallet')
  await vi.advanceTimersByTimeAsync(14_000)
  expect(await wallet).toEqual({ here: true })
  S.socket = null
})

test('a full phone stays signed in as long as the app runs, and never as the account before', () => {
  setAuthToken('older')
  const { localStorage: store } = globalThis
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => store.getItem(key),
    removeItem: (key: string) => store.removeItem(key),
    setItem: () => {
      throw new DOMException('full', 'QuotaExceededError')
    },
  })
  setAuthToken('new')
  expect([authToken(), deviceMemory.get('vesk_tok')]).toEqual(['new', null])
  vi.stubGlobal('localStorage', store)
  clearAuthToken()
  expect(authToken()).toBe('')
})
