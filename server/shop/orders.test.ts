// @vitest-environment node
import { beforeEach, expect, test } from 'vitest'
import { accountOf } from '../accounts/accounts'
import { addDiscount } from './discounts'
import '.'
import { balanceOf, customer, monthly, newKey, order, owned, panel, pass, set } from './shop.fixture'
import { ask, restart, trialServer } from '../ground/trial'
import { means } from '../../src/core/pure/server-words'

trialServer()
beforeEach(() => panel({}))

test('one order key buys once: tapped twice at once, after a lost answer, after a restart', async () => {
  const sara = await customer('sara', 200_000)
  const other = await customer('other', 200_000)
  const { id: plan_id } = monthly()
  const order_key = newKey()
  await panel({ how: 'slow', ms: 100 })
  const both = await Promise.all([order(sara, { plan_id, order_key }), order(sara, { plan_id, order_key })])
  expect(new Set(both.map(({ body }) => body.duplicate))).toEqual(new Set([false, true]))
  await restart()
  expect((await order(sara, { plan_id, order_key })).body).toEqual({ duplicate: true })
  expect(balanceOf(sara)).toBe(120_500)
  expect(await owned(sara)).toHaveLength(1)
  // Somebody else's key is another one, and a new key is a new purchase.
  expect((await order(other, { plan_id, order_key })).body.duplicate).toBe(false)
  await order(sara, { plan_id })
  expect(await owned(sara)).toHaveLength(2)
})

test('a purchase that fails takes nothing, and its key still buys later', async () => {
  const reza = await customer('reza', 80_000)
  const { id: plan_id } = monthly()
  const order_key = newKey()
  await panel({ how: 'down' })
  expect((await order(reza, { plan_id, order_key })).status).toBe(502)
  // Its buyer has stopped waiting by then, and hears that nothing was taken.
  await panel({ how: 'slow', ms: 128_000 })
  let answered = 0
  void order(reza, { plan_id, order_key }).then(({ status }) => {
    answered = status
  })
  while (!answered) await pass(10)
  expect(answered).toBe(502)
  await panel({ room: 0 })
  expect((await order(reza, { plan_id, order_key })).status).toBe(409)
  expect([balanceOf(reza), await owned(reza)]).toEqual([80_000, []])
  await panel({})
  expect((await order(reza, { plan_id, order_key })).body.duplicate).toBe(false)
  const short = await order(reza, { plan_id })
  expect([short.status, short.body.need, means('short', short.body.error)]).toEqual([402, 79_500, true])
  // Two different purchases at once can't spend the same money.
  const mina = await customer('mina', 100_000)
  const answers = await Promise.all([order(mina, { plan_id }), order(mina, { plan_id })])
  expect(new Set(answers.map(({ status }) => status))).toEqual(new Set([200, 402]))
})

test('the server alone makes the price', async () => {
  const kaveh = await customer('kaveh', 1_000_000)
  const { id: plan_id } = monthly()
  const spent = async (body: object): Promise<number | string | undefined> => {
    const before = balanceOf(kaveh)
    const answer = await order(kaveh, body)
    return answer.body.error ?? before - balanceOf(kaveh)
  }
  expect(await spent({ plan_id, price: 1, gb: 0 })).toBe(79_500)
  const old = await order(kaveh, { plan_id, expect: 27_000 })
  expect([old.status, old.body.price]).toEqual([409, 79_500])
  expect(await spent({ plan_id, expect: 79_500 })).toBe(79_500)
  expect(await spent({ service_type: 'regular', gb: 25, days: 15 })).toBe(115_000)
  for (const size of [{ gb: 26, days: 15 }, { gb: 1000, days: 15 }, { gb: 25, days: 16 }, { gb: 0, days: 0 }, {}]) {
    expect(await spent({ service_type: 'regular', ...size })).toContain('فروخته نمی‌شود')
  }
  const { id: forResellers } = monthly({ audience: 'reseller' })
  const { id: special } = monthly({ reseller_price: 50_000 })
  const { id: hidden } = monthly({ active: 0 })
  expect(await spent({ plan_id: forResellers })).toContain('فروخته نمی‌شود')
  accountOf(kaveh.user.id)!.role = 'reseller'
  expect(await spent({ plan_id })).toBe(71_550)
  expect(await spent({ plan_id: special })).toBe(50_000)
  expect(await spent({ plan_id: hidden })).toContain('فروخته نمی‌شود')
  expect(
    (await ask<{ plans: { id: number; price: number }[] }>('GET /plans', { as: kaveh })).body.plans.find(
      plan => plan.id === plan_id,
    )!.price,
  ).toBe(71_550)
  // Half a Toman goes the way that the page rounds it.
  await set({ price_regular_gb: 86, price_regular_day: 0, reseller_discount_pct: 7 })
  expect(await spent({ service_type: 'regular', gb: 25, days: 15, expect: 2000 })).toBe(2000)
  await set({ reg_enabled: 0, reg_msg: 'فردا برمی‌گردیم' })
  expect(await spent({ plan_id })).toBe('فردا برمی‌گردیم')
  await set({ reg_enabled: 1, price_regular_gb: 0, price_regular_day: 0 })
  expect(await spent({ service_type: 'regular', gb: 25, days: 15 })).toContain('تعیین نشده')
})

test('discount codes: worth, limits, time', async () => {
  const { id: plan_id } = monthly()
  const ends = Math.floor(Date.now() / 1000)
  addDiscount({ code: 'TWENTY', kind: 'percent', value: 20 })
  addDiscount({ code: 'MUCH', kind: 'fixed', value: 1_000_000 })
  addDiscount({ code: 'ONCE', kind: 'fixed', value: 9500, per_user_once: true })
  addDiscount({ code: 'LAST', kind: 'fixed', value: 500, max_uses: 1 })
  addDiscount({ code: 'LATE', kind: 'fixed', value: 500, expires_at: ends - 1 })
  addDiscount({ code: 'OFF', kind: 'fixed', value: 500, active: 0 })
  const [one, two] = [await customer('one', 500_000), await customer('two', 500_000)]
  const check = async (who: typeof one, code: string): Promise<unknown> =>
    (await ask('POST /discounts/check', { as: who, body: { plan_id, code } })).body
  expect(await check(one, ' twenty')).toEqual({ discount: 15_900, final: 63_600 })
  expect(await check(one, 'MUCH')).toEqual({ discount: 79_500, final: 0 })
  for (const code of ['LATE', 'OFF', 'NONE']) expect(await check(one, code)).toHaveProperty('error')
  // Looking at a code doesn't use it; buying does.
  for (const code of ['ONCE', 'LAST']) {
    await check(one, code)
    expect((await order(one, { plan_id, code })).status).toBe(200)
  }
  expect(balanceOf(one)).toBe(500_000 - 70_000 - 79_000)
  expect(await check(one, 'ONCE')).toHaveProperty('error')
  expect(await check(two, 'ONCE')).toEqual({ discount: 9500, final: 70_000 })
  expect((await order(two, { plan_id, code: 'LAST' })).status).toBe(409)
  expect((await order(two, { plan_id, code: 'MUCH' })).status).toBe(200)
  expect(balanceOf(two)).toBe(500_000)
})

test('builds that are too old may look but not buy', async () => {
  const eve = await customer('eve', 500_000)
  const { id: plan_id } = monthly()
  await set({ min_buy_build: '1.9.110' })
  const buy = async (build: string): Promise<unknown> => {
    const { status, body } = await ask('POST /orders', {
      as: eve,
      headers: { 'X-App-Version': build },
      body: { plan_id, order_key: newKey() },
    })
    return body.update_required ?? status
  }
  expect(await Promise.all(['1.9.99', '1.9', 'x', '1.9.110', '1.10', '2.0.2'].map(buy))).toEqual([
    true,
    true,
    true,
    200,
    200,
    200,
  ])
  expect((await ask('GET /plans', { as: eve, headers: { 'X-App-Version': '1.0' } })).status).toBe(200)
  await set({ min_buy_build: '' })
})
