// @vitest-environment node
import { expect, test } from 'vitest'
import '.'
import { balanceOf, customer, monthly, newKey, owned, panel } from './shop.fixture'
import { ask, trialServer, type Newcomer } from '../ground/trial'

trialServer()

const batch = (
  who: Newcomer,
  more: object = {},
): ReturnType<typeof ask<{ count: number; failed: number; total: number; duplicate: boolean; error?: string }>> =>
  ask('POST /reseller/bulk', {
    as: who,
    body: { count: 3, gb: 20, days: 30, service_type: 'regular', custom_name: 'shop', order_key: newKey(), ...more },
  })

test("an application makes a reseller, whose batches are priced here and made once; what doesn't fit isn't paid", async () => {
  const kaveh = await customer('kaveh', 1_000_000)
  monthly({ price: 100_000 })
  expect((await batch(kaveh)).status).toBe(403)
  expect((await ask('GET /reseller/summary', { as: kaveh })).status).toBe(403)
  await ask('POST /reseller/request', { as: kaveh, body: { note: '' } })
  const state = async (): Promise<unknown> => (await ask('GET /reseller/request', { as: kaveh })).body
  expect(await state()).toEqual({ is_reseller: false, request: { status: 'pending' } })
  await ask('POST /_control/reseller', { body: { user_id: kaveh.user.id, approve: true } })
  expect(await state()).toMatchObject({ is_reseller: true })

  // A price of one's own is refused, and nothing is taken.
  expect((await batch(kaveh, { expect: 3 })).status).toBe(409)
  const order_key = newKey()
  const [one, other] = await Promise.all([
    batch(kaveh, { order_key, expect: 270_000 }),
    batch(kaveh, { order_key, expect: 270_000 }),
  ])
  expect([one.body.count, one.body.total, one.body.duplicate, other.body.duplicate]).toEqual([3, 270_000, false, true])
  expect([balanceOf(kaveh), (await owned(kaveh)).length]).toEqual([730_000, 3])
  await panel({ room: 5 })
  expect((await batch(kaveh)).body).toMatchObject({ count: 2, failed: 1, total: 180_000 })
  expect(balanceOf(kaveh)).toBe(550_000)
  await panel({})
  expect((await batch(kaveh, { count: 50 })).status).toBe(402)
  expect((await ask('GET /reseller/summary', { as: kaveh })).body).toMatchObject({
    customers: 5,
    active: 5,
    total_spent: 450_000,
    balance: 550_000,
  })
})
