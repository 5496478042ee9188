// @vitest-environment node
import { expect, test, vi } from 'vitest'
import '.'
import { balanceOf, customer, monthly, newKey, order, owned, panel, pass } from './shop.fixture'
import { ask, trialServer } from '../ground/trial'

vi.mock('../ground/plain', async original => ({ ...(await original<object>()), isPlain: true }))
trialServer()

test('the plain server takes the money before it asks the panel, and gives it back when that fails; a repeat is the same purchase', async () => {
  const who = await customer('plainly', 300_000)
  await order(who, { plan_id: monthly().id })
  const [service] = await owned(who)
  const renew = { as: who, body: { mode: 'renew', order_key: newKey() } }
  const had = balanceOf(who)
  for (const how of ['down', 'up'] as const) {
    await panel({ how: 'slow', ms: 50_000 })
    const answers = Promise.all([1, 2].map(() => ask(`POST /services/${service!.id}/renew`, renew)))
    await vi.waitFor(async () => expect(balanceOf(who)).toBeLessThan(had), 5000)
    const taken = had - balanceOf(who)
    expect((await owned(who))[0]).toMatchObject({ expiry_at: service!.expiry_at })
    await panel({ how })
    await pass(50_000)
    expect((await answers).map(({ status }) => status)).toEqual(how === 'down' ? [502, 502] : [200, 200])
    expect(had - balanceOf(who)).toBe(how === 'down' ? 0 : taken)
  }
  expect((await owned(who))[0]!.expiry_at).toBeGreaterThan(service!.expiry_at!)
})
