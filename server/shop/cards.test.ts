// @vitest-environment node
import { expect, test } from 'vitest'
import '.'
import type { ServiceCard, ServiceOrder } from '../../src/goods/types'
import { ask, connect, newcomer, trialServer, type Answer, type Newcomer } from '../ground/trial'
import { putCard, setStock } from './cards'
import { addCodes } from './cards-codes'
import { balanceOf, customer, DAY, newKey, pass, set } from './shop.fixture'

trialServer()

type Said = Answer<{
  order: ServiceOrder
  duplicate: boolean
  error?: string
  price?: number
  left?: number
  field?: string
  need?: number
}>
const mail = { id: 'f1', label: 'ایمیل', type: 'email', required: true }
const order = (as: Newcomer, body: object): Promise<Said> =>
  ask('POST /shop/service-order', {
    as,
    body: { id: 'music', option: 'o1', qty: 1, fields: { f1: 'a@b.co' }, order_key: newKey(), ...body },
  })
const step = (id: number, step: string, more = {}): Promise<unknown> =>
  ask('POST /_control/service-orders', { body: { id, step, ...more } })
const read = async (as: Newcomer, id: number): Promise<ServiceOrder> =>
  (await ask<{ order: ServiceOrder }>(`GET /shop/service-orders/${id}`, { as })).body.order

function cards(): void {
  putCard({
    id: 'music',
    on: true,
    title: 'موسیقی',
    kind: 'activate',
    mode: 'buy',
    memo: 'راز',
    rate: 61_234,
    fee_usd: 0.5,
    fields: [mail],
    options: [{ id: 'o1', title: 'یک‌ساله', usd: 9.99, qmax: 5 }],
  })
  putCard({
    id: 'code',
    on: true,
    title: 'کد',
    kind: 'code',
    mode: 'buy',
    fields: [],
    options: [{ id: 'o1', title: 'یکی', toman: 5000, qmax: 3, empty: 'soldout' }],
  })
  putCard({ id: 'ask', on: true, title: 'خرید', kind: 'quote', mode: 'quote', ask: 'لینک', options: [] })
}

test('a card is sold at the price that was shown, once, and only with a right form', async () => {
  cards()
  const mina = await customer('mina', 2_000_000)
  const { store } = (await ask<{ store: { services: ServiceCard[] } }>('GET /plans', { as: mina })).body
  expect(store.services[0]).toMatchObject({ fx: 61_234, options: [{ price: 643_000 }] })
  expect(JSON.stringify(store.services)).not.toContain('راز')

  expect((await order(mina, { fields: { f1: 'a@b' } })).body.field).toBe('f1')
  expect((await order(mina, { qty: 6 })).body.field).toBe('qty')
  expect((await order(mina, { qty: 3, expect: 1_865_000 })).body.price).toBe(1_866_000)
  expect(balanceOf(mina)).toBe(2_000_000)
  const order_key = newKey()
  const [first, again] = [
    await order(mina, { qty: 3, expect: 1_866_000, order_key }),
    await order(mina, { qty: 3, expect: 1_866_000, order_key }),
  ]
  expect([first.body.duplicate, again.body.duplicate, again.body.order.id]).toEqual([false, true, first.body.order.id])
  expect(balanceOf(mina)).toBe(134_000)
  const short = await order(mina, {})
  expect([short.status, short.body.need]).toEqual([402, 643_000])
})

test('codes and stock are never sold twice; what was not seen comes back', async () => {
  cards()
  const mina = await customer('mina2', 100_000)
  const buy = (qty: number): Promise<Said> => order(mina, { id: 'code', qty, fields: {} })
  expect((await buy(1)).body.left).toBe(0)
  addCodes('code', 'o1', ['A', 'A', 'B'])
  setStock('code', 'o1', 5)
  expect((await buy(3)).body.left).toBe(2)
  const { order: both } = (await buy(2)).body
  expect(both).toMatchObject({ status: 'done', auto: true, has_goods: true })
  expect((await buy(1)).status).toBe(409)
  await step(both.id, 'rejected')
  expect(balanceOf(mina)).toBe(100_000)
  const { order: one } = (await buy(1)).body
  expect((await read(mina, one.id)).delivery).toBe('A')
  await step(one.id, 'rejected')
  expect((await buy(2)).body.left).toBe(1)
})

test('a price is asked for, named, paid and delivered; it ends in time; nobody else sees any of it', async () => {
  cards()
  const mina = await customer('mina3', 100_000)
  const reza = await newcomer('reza3')
  const quote = async (): Promise<number> =>
    (
      await ask<{ order: ServiceOrder }>('POST /shop/service-quote', {
        as: mina,
        body: { id: 'ask', option: '', fields: { f1: 'x.example' }, order_key: newKey() },
      })
    ).body.order.id
  const pay = (id: number, expect: number, as = mina): Promise<Said> =>
    ask(`POST /shop/service-orders/${id}/pay`, { as, body: { expect, order_key: newKey() } })
  const id = await quote()
  expect((await pay(id, 0)).status).toBe(409)
  const socket = await connect(mina)
  const told = new Promise(resolve => {
    socket.once('svc:order', resolve)
  })
  await step(id, 'quoted', { price: 40_000 })
  expect(await told).toMatchObject({ id, ev: 'quoted', price: 40_000 })
  socket.close()
  for (const way of [`GET /shop/service-orders/${id}`, `POST /shop/service-orders/${id}/cancel`])
    expect((await ask(way, { as: reza })).status).toBe(404)
  expect((await pay(id, 40_000, reza)).status).toBe(404)
  expect((await pay(id, 30_000)).body.price).toBe(40_000)
  expect((await pay(id, 40_000)).body.order.status).toBe('pending')
  expect((await pay(id, 40_000)).status).toBe(409)
  expect(balanceOf(mina)).toBe(60_000)
  const cancel = (): Promise<Said> => ask(`POST /shop/service-orders/${id}/cancel`, { as: mina })
  expect([(await cancel()).status, (await cancel()).status, balanceOf(mina)]).toEqual([200, 200, 100_000])

  const late = await quote()
  await step(late, 'quoted', { price: 40_000 })
  await pass(3 * DAY + 5)
  await expect.poll(async () => (await read(mina, late)).status).toBe('expired')
  expect((await pay(late, 40_000)).status).toBe(410)
})

test('a closed shop sells nothing and keeps the orders in reach', async () => {
  cards()
  const mina = await customer('mina4', 700_000)
  await order(mina, {})
  await set({ services_enabled: false })
  const { store } = (await ask<{ store: { services: object[]; sections: object[] } }>('GET /plans', { as: mina })).body
  expect([store.services, store.sections.at(-1)]).toMatchObject([[], { on: false, orders_only: true }])
  expect((await order(mina, {})).status).toBe(404)
  await set({ services_enabled: true })
})
