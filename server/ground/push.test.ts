// @vitest-environment node
import { createECDH, randomBytes } from 'node:crypto'
import { sendNotification, generateRequestDetails, type RequestOptions } from 'web-push'
import { afterEach, expect, test, vi } from 'vitest'
import { here } from './here'
import { devicesOf, push } from './push'
import { ask, newcomer, trialServer } from './trial'

vi.mock('web-push', async original => ({ ...(await original<object>()), sendNotification: vi.fn() }))
const send = vi.mocked(sendNotification)

trialServer()
afterEach(() => {
  here.trial = true
})

/** Keys as a browser makes them, so that the real encryption can run. */
function subscription(endpoint: string): object {
  const pair = createECDH('prime256v1')
  return {
    endpoint,
    expirationTime: null,
    keys: { p256dh: pair.generateKeys('base64url'), auth: randomBytes(16).toString('base64url') },
  }
}

test('a push reaches the services that browsers use; a device that is gone for good is forgotten', async () => {
  const person = await newcomer('sleeper')
  here.trial = false
  const register = (endpoint: string): ReturnType<typeof ask> =>
    ask('POST /push/subscribe', { as: person, body: { subscription: subscription(endpoint) } })
  expect((await register('https://192.168.1.1/admin')).status).toBe(400)
  for (const name of ['gone', 'busy', 'fine'])
    expect((await register(`https://fcm.googleapis.com/fcm/send/${name}`)).status).toBe(204)
  send.mockImplementation((device, payload, options) => {
    const { headers, body } = generateRequestDetails(device, payload as string, options as RequestOptions)
    expect(headers.Authorization).toMatch(/^vapid t=/)
    expect(body.length).toBeLessThanOrEqual(4096)
    const statusCode = { gone: 410, busy: 503 }[device.endpoint.split('/').at(-1)!]
    return statusCode
      ? Promise.reject(Object.assign(new Error('refused'), { statusCode }))
      : Promise.resolve({ statusCode: 201, body: '', headers: {} })
  })
  push(person.user.id, { title: 'سلام', body: 'پیام تازه', e: true, eb: 'x'.repeat(12_000), ek: 'y' })
  await vi.waitFor(() => expect(devicesOf(person.user.id).web).toBe(2))
  expect(send).toHaveBeenCalledTimes(3)
  expect(JSON.parse(send.mock.calls[0]![1] as string)).toEqual({ title: 'سلام', body: 'پیام تازه' })
})
