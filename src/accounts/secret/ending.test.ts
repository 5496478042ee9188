import { expect, test, vi } from 'vitest'
import { publicHalfAt, SECRET } from './keys'
import { rejectSecretChat } from './ending'
import { rejectedHere, rejectForBoth } from './rejected'
import { app } from '../../core/app'
import { S, type User } from '../../core/state'

test('a secret chat that is deleted leaves this device at once, though the server is silent', async () => {
  vi.stubGlobal(
    'fetch',
    () =>
      new Promise(() => {
        /* no answer */
      }),
  )
  Object.assign(S, { me: { id: 7 } as User, guest: false, secret: new Map([[5, { id: 5, state: 'ready', ttl: 0 }]]) })
  app.dropChat = vi.fn()
  await SECRET.makeKeys(5)
  void rejectSecretChat(5)
  await vi.waitFor(async () => expect([await publicHalfAt(5), await rejectedHere()]).toEqual([undefined, [5]]))
  expect(app.dropChat).toHaveBeenCalledWith(5)
})

test('on a full phone too the server goes on being told', async () => {
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('no network')))
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  await rejectForBoth(6)
  expect(await rejectedHere()).toContain(6)
})
