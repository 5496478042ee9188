import { beforeEach, expect, test, vi } from 'vitest'
import { readKeyStore } from '../../core/pure/db'
import { E2EE } from './e2ee'
import vectors from './vectors.json'

const { identity, message, older } = vectors
type Answer = (path: string, options?: { method?: string; body?: Record<string, unknown> }) => Promise<unknown>

/** Answers "/e2ee/me" with this record and takes every upload. */
const server = (account: unknown) => vi.fn<Answer>(path => Promise.resolve(path === '/e2ee/me' ? account : {}))
const refusing = (status?: number) =>
  vi.fn<Answer>(() => Promise.reject(Object.assign(new Error('refused'), status && { status })))
const stored = <T>(key: string): T => JSON.parse(localStorage.getItem(key) ?? 'null') as T
const workerCopy = (): Promise<{ uid: number; jwk: JsonWebKey } | undefined> => readKeyStore('priv')
/** What a page load leaves: nothing in memory, everything on the device. */
const restart = (): Promise<void> => E2EE.reset()

beforeEach(async () => {
  localStorage.clear()
  await E2EE.reset()
})

test('a new account gets its first key, kept on the device and given to the worker', async () => {
  const api = server({})
  expect(await E2EE.setup(7, null, api)).toEqual({ ok: true })
  const { pub, priv_wrapped } = api.mock.calls[1]![1]!.body!
  expect(priv_wrapped).toBeNull()
  const jwk = stored<JsonWebKey>('e2ee_priv_7')
  expect(await workerCopy()).toEqual({ uid: 7, jwk })
  expect(await E2EE.holdsAccountKey(server({ pub }))).toBe(true)

  await restart()
  expect(await workerCopy()).toBeUndefined()
  const silent = server({})
  expect(await E2EE.setup(7, null, silent)).toEqual({ ok: true })
  expect(silent).not.toHaveBeenCalled()
  expect(await E2EE.exportPriv()).toEqual(jwk)
})

test.each([
  ['no answer', server(undefined), null, 'offline'],
  ['no network', refusing(), null, 'offline'],
  ['a failing server', refusing(502), null, 'http_502'],
  ['a key never sealed, with a password', server({ pub: identity.pub }), 'x', 'bad_password'],
  ['a key never sealed, without one', server({ pub: identity.pub }), null, 'need_recovery'],
  ['another password', server({ pub: identity.pub, priv_wrapped: older.sealed }), 'x', 'bad_password'],
])('%s leaves the device locked and makes no key', async (_case, api, password, reason) => {
  expect(await E2EE.setup(7, password, api)).toEqual({ ok: false, reason })
  expect(api).toHaveBeenCalledTimes(1)
  expect([E2EE.ready(), localStorage.length]).toEqual([false, 0])
})

test('the older seal opens with the password as typed, and is written so again', async () => {
  expect(await E2EE.setup(7, older.password, server({ pub: identity.pub, priv_wrapped: older.sealed }))).toEqual({
    ok: true,
  })
  expect(await E2EE.exportPriv()).toEqual(identity.jwk)
  const api = server({})
  expect(await E2EE.rewrap('نو ٤', api)).toBe(true)
  const blob = api.mock.calls[0]![1]!.body!.wrapped_only as string
  expect(Object.keys(JSON.parse(blob) as object)).toEqual(['s', 'i', 'c'])
  expect(await E2EE.unlockV1(blob, 'نو ٤')).toEqual(identity.jwk)
  await expect(E2EE.unlockV1(blob, 'نو 4')).rejects.toThrow()
  expect(await E2EE.rewrap('x', refusing(500))).toBe(false)
})

test.each([
  ['unanswered', () => Promise.reject(new Error('timeout'))],
  ['without a word', () => Promise.resolve(undefined)],
  [
    'with the app',
    () =>
      new Promise(() => {
        /* killed */
      }),
  ],
])('a first key whose upload ended %s is found again', async (_, end) => {
  let landed: unknown
  const api: Answer = (path, options) => {
    if (path === '/e2ee/me') return Promise.resolve({})
    landed = options!.body!.pub
    return end()
  }
  void E2EE.setup(7, null, api)
  await vi.waitFor(() => expect([landed, stored('e2ee_old_7')]).toEqual([expect.any(String), expect.any(Array)]))
  await restart()
  expect(await E2EE.setup(7, null, server({ pub: landed }))).toEqual({ ok: true })
  expect(await E2EE.holdsAccountKey(server({ pub: landed }))).toBe(true)
})

test('the server hears of a first key only once the database has its private half: the app may be killed in the next moment', async () => {
  const written: string[] = []
  const { put } = IDBObjectStore.prototype
  const spy = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, value, key) {
    this.transaction.addEventListener('complete', () => written.push(JSON.stringify(value)))
    return put.call(this, value, key)
  })
  let before = ''
  await E2EE.setup(7, null, async path => {
    if (path === '/e2ee/keys') before = written.join()
    return {}
  })
  spy.mockRestore()
  expect(before).toContain('e2ee_old_7')
})

test("one account's key never serves another", async () => {
  await E2EE.adoptPriv(identity.jwk, identity.pub, 7)
  await E2EE.addOld((await E2EE.mintIdentity()).jwk, 7)
  const api = server({})
  expect(await E2EE.setup(8, null, api)).toEqual({ ok: true })
  expect(api.mock.calls[1]![1]!.body!.pub).not.toBe(identity.pub)
  expect([(await workerCopy())!.uid, E2EE.hasOld()]).toEqual([8, false])
  expect(stored('e2ee_priv_7')).toEqual(identity.jwk)
  await expect(E2EE.decrypt(message.body, message.payload)).rejects.toThrow()
})

test('a setup that outlives the sign-out uploads and opens nothing', async () => {
  let answer!: (account: unknown) => void
  const api = vi.fn<Answer>(
    () =>
      new Promise(resolve => {
        answer = resolve
      }),
  )
  const running = E2EE.setup(7, null, api)
  await vi.waitFor(() => expect(api).toHaveBeenCalled())
  await E2EE.reset()
  answer({})
  expect((await running).ok).toBe(false)
  expect(api).toHaveBeenCalledTimes(1)
  expect([E2EE.ready(), await workerCopy()]).toEqual([false, undefined])
})

test("a key that isn't the account's is not adopted", async () => {
  await E2EE.adoptPriv(identity.jwk, identity.pub, 7)
  const other = await E2EE.mintIdentity()
  expect(await E2EE.adoptPriv(other.jwk, identity.pub, 7)).toBe(false)
  expect(await E2EE.adoptPriv({ kty: 'EC' }, null, 7)).toBe(false)
  expect(stored('e2ee_priv_7')).toEqual(identity.jwk)
  expect((await workerCopy())!.jwk).toEqual(identity.jwk)
})

test('only a definite answer says that the key was replaced', async () => {
  expect(await E2EE.holdsAccountKey(server({ pub: 'x' }))).toBeNull()
  await E2EE.adoptPriv(identity.jwk, identity.pub, 7)
  for (const api of [refusing(), refusing(500), server(undefined)]) expect(await E2EE.holdsAccountKey(api)).toBeNull()
  expect(await E2EE.holdsAccountKey(server({ pub: 'x' }))).toBe(false)
  const without = server({})
  expect(
    [await E2EE.holdsAccountKey(without), without.mock.calls[1]],
    'an account without a key gets this one',
  ).toEqual([true, ['/e2ee/keys', { method: 'POST', body: { pub: identity.pub, priv_wrapped: null } }]])
  const fresh = await E2EE.mintIdentity()
  // A fresh key taken over while the old question was out is not the one that was asked about.
  expect(
    await E2EE.holdsAccountKey(async () => {
      await E2EE.adoptPriv(fresh.jwk, fresh.pub)
      return { pub: fresh.pub }
    }),
  ).toBeNull()
})

test('a retired key goes on opening its messages, also after a second one was retired', async () => {
  for (const jwk of [identity.jwk, (await E2EE.mintIdentity()).jwk]) {
    await E2EE.adoptPriv(jwk, null, 7)
    await E2EE.retire()
    expect([E2EE.ready(), await workerCopy(), stored('e2ee_priv_7')]).toEqual([false, undefined, null])
    expect(await E2EE.decrypt(message.body, message.payload)).toBe(message.text)
  }
  await restart()
  await E2EE.setup(7, null, refusing())
  expect(await E2EE.decrypt(message.body, message.payload)).toBe(message.text)
})

test('retiring leaves the new key alone that another tab has stored', async () => {
  await E2EE.adoptPriv(identity.jwk, identity.pub, 7)
  const fresh = await E2EE.mintIdentity()
  localStorage.setItem('e2ee_priv_7', JSON.stringify(fresh.jwk))
  await E2EE.retire()
  expect(await E2EE.setup(7, null, refusing())).toEqual({ ok: true })
  expect(await E2EE.holdsAccountKey(server({ pub: fresh.pub }))).toBe(true)
  expect(await E2EE.decrypt(message.body, message.payload)).toBe(message.text)
})

test('eight older keys are kept, each once, the newest first', async () => {
  const keys = await Promise.all(Array.from({ length: 9 }, async () => (await E2EE.mintIdentity()).jwk))
  for (const jwk of keys) await E2EE.addOld(jwk, 7)
  await E2EE.addOld(keys[4], 7)
  const order = [4, 8, 7, 6, 5, 3, 2, 1].map(i => keys[i]!.d)
  expect(stored<JsonWebKey[]>('e2ee_old_7').map(jwk => jwk.d)).toEqual(order)
  expect([await E2EE.addOld({ kty: 'EC' }, 7), await E2EE.addOld(keys[0], null)]).toEqual([false, false])
})

test('a key that comes by another way keeps the one that lay here', async () => {
  await E2EE.adoptPriv(identity.jwk, identity.pub, 7)
  await restart()
  const fresh = await E2EE.mintIdentity()
  await E2EE.adoptPriv(fresh.jwk, fresh.pub, 7)
  expect(await E2EE.decrypt(message.body, message.payload)).toBe(message.text)
})
