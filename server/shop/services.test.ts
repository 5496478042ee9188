// @vitest-environment node
import { beforeEach, expect, test } from 'vitest'
import { parseLink, reasons } from '../../src/vpn/links'
import { accountOf } from '../accounts/accounts'
import '.'
import {
  balanceOf,
  customer,
  DAY,
  monthly,
  newKey,
  order,
  owned,
  panel,
  pass,
  read,
  set,
  type Owned,
} from './shop.fixture'
import { ask, restart, trialServer, type Answer, type Newcomer } from '../ground/trial'

trialServer()
beforeEach(() => panel({}))

async function withService(username: string, toman: number, more = {}): Promise<{ who: Newcomer; service: Owned }> {
  const who = await customer(username, toman + 79_500)
  const { id: plan_id } = monthly()
  await order(who, { plan_id, ...more })
  return { who, service: (await owned(who))[0]! }
}
const act = (who: Newcomer, id: number, what: string, body: object = {}): Promise<Answer<Record<string, unknown>>> =>
  ask(`POST /services/${id}/${what}`, { as: who, body })

test('links suit the client, lead nowhere real, and a fresh set closes the old one', async () => {
  const { who, service } = await withService('linda', 0, { custom_name: 'my_phone' })
  expect(service.note).toBe('my_phone')
  const { live } = await read(who, service.id, 'ech,engine2')
  expect(reasons(live.links)).toEqual([])
  expect(live.links.length).toBeGreaterThan(5)
  expect((await read(who, service.id, 'ech')).live.links).toEqual(live.links.slice(0, 5))
  const plain = (await read(who, service.id, '')).live.links
  expect([live.links.some(link => link.includes('ech=')), plain.some(link => link.includes('ech='))]).toEqual([
    true,
    false,
  ])
  for (const link of live.copy_links) {
    const { settings } = parseLink(link)
    const [server] = 'servers' in settings ? settings.servers : settings.vnext
    expect(server).toHaveProperty(
      'address',
      expect.stringMatching(/^(192\.0\.2|198\.51\.100|203\.0\.113)\.|^2001:db8:/),
    )
  }
  const subscription = async (url: string): Promise<string> =>
    Buffer.from(await (await fetch(url)).text(), 'base64').toString()
  expect(await subscription(live.sub_url)).toBe(live.copy_links.join('\n'))

  const { body: fresh } = await act(who, service.id, 'rotate')
  expect(fresh.links).not.toContain(live.links[0])
  expect((await fetch(live.sub_url)).status).toBe(404)
  expect(await subscription(fresh.sub_url as string)).toContain('vless://')
  expect((await read(who, service.id)).service.expiry_at).toBe(service.expiry_at)
})

test('only its owner reaches a service, and a name is given once', async () => {
  const { service } = await withService('owner', 0, { custom_name: 'only_one' })
  const thief = await customer('thief', 100_000)
  for (const what of ['toggle', 'rotate', 'renew', 'autorenew']) {
    expect(
      (await act(thief, service.id, what, { enable: false, on: true, mode: 'renew', order_key: newKey() })).status,
      what,
    ).toBe(404)
  }
  expect((await ask(`GET /services/${service.id}`, { as: thief })).status).toBe(404)
  for (const custom_name of ['Only_One', 'نام', 'a b'])
    expect((await order(thief, { plan_id: monthly().id, custom_name })).body).toHaveProperty('error')
  expect(balanceOf(thief)).toBe(100_000)
})

test('volume and days go with the time, stand still while switched off, and a silent panel says why', async () => {
  const { who, service } = await withService('user', 0)
  const used = async (): Promise<number> => (await read(who, service.id)).live.used / 2 ** 30
  await pass(10 * DAY)
  const before = await used()
  expect(before).toBeGreaterThan(1)
  expect(before).toBeLessThan(10)
  await act(who, service.id, 'toggle', { enable: false })
  // Past its first end.
  await pass(30 * DAY)
  expect(await used()).toBeCloseTo(before, 3)
  expect((await owned(who))[0]!.expiry_at).toBeCloseTo(service.expiry_at + 30 * DAY, -2)
  expect(await read(who, service.id)).toMatchObject({ service: { status: 'disabled' }, live: { enable: false } })
  await panel({ how: 'down' })
  expect(await read(who, service.id)).toMatchObject({ live: null, error: expect.stringContaining('پاسخ نمی‌دهد') })
  expect((await act(who, service.id, 'toggle', { enable: true })).status).toBe(502)
  await panel({})
  await act(who, service.id, 'toggle', { enable: true })
  await pass(19 * DAY)
  expect((await owned(who))[0]!.status).toBe('active')
  await pass(DAY + 5)
  await expect.poll(async () => (await owned(who))[0]!.status).toBe('expired')
})

test('a paused service is renewed from a sheet that is hours old, and not a second time', async () => {
  const { who, service } = await withService('paused', 400_000)
  const { id } = service
  await pass(20 * DAY)
  const pause = (): Promise<unknown> => act(who, id, 'toggle', { enable: false })
  await pause()
  await pass(DAY)
  const { expiry_at: from } = (await owned(who))[0]!
  await pass(2 * DAY)
  const renew = async (): Promise<number> =>
    (await act(who, id, 'renew', { mode: 'renew', from, order_key: newKey() })).status
  expect([await renew(), await renew()]).toEqual([200, 409])
  // On another phone, which shows it as it was.
  await pause()
  await pass(DAY)
  expect(await renew()).toBe(409)
})

test('a service ends by itself, or goes on from the wallet while that lasts', async () => {
  const { who, service } = await withService('planner', 100_000)
  const { who: poor, service: second } = await withService('poor', 10_000)
  for (const [person, { id }] of [
    [who, service],
    [poor, second],
  ] as const) {
    expect((await act(person, id, 'autorenew', { on: true })).body).toEqual({ auto_renew: true })
  }
  await pass(30 * DAY + 5)
  await expect.poll(async () => (await owned(poor))[0]!.status).toBe('expired')
  expect(balanceOf(poor)).toBe(10_000)
  expect((await owned(who))[0]).toMatchObject({
    status: 'active',
    auto_renew: true,
    expiry_at: expect.closeTo(service.expiry_at + 30 * DAY, -2),
  })
  // The renewal's price is cut down to whole thousands, as the sheet shows it.
  expect(balanceOf(who)).toBe(21_000)
  await restart()
  await pass(30 * DAY + 5)
  await expect.poll(async () => (await owned(who))[0]!.status).toBe('expired')
  expect((await act(who, service.id, 'rotate')).status).toBe(409)
})

test('what renews itself costs what its owner knows, also once its plan isn’t sold any more; who is blocked pays nothing', async () => {
  const renewing = async (name: string, gb: number): Promise<Newcomer> => {
    const who = await customer(name, 200_000)
    const plan = monthly({ gb, price: 60_000 })
    await order(who, { plan_id: plan.id })
    await act(who, (await owned(who))[0]!.id, 'autorenew', { on: true })
    Object.assign(plan, { active: 0, gb: gb && 25 })
    return who
  }
  const [hidden, unlimited, blocked] = [
    await renewing('hidden', 17),
    await renewing('unlimited', 0),
    await renewing('blocked', 17),
  ]
  accountOf(blocked.user.id)!.banned = true
  await pass(30 * DAY + 5)
  await expect.poll(() => [hidden, unlimited, blocked].map(balanceOf)).toEqual([80_000, 80_000, 140_000])
})

test('a panel that is away for a moment costs nobody their renewal, and sells nothing meanwhile', async () => {
  const { who, service } = await withService('patient', 200_000)
  await act(who, service.id, 'autorenew', { on: true })
  const down = (how: string): Promise<unknown> => ask('POST /_control/panels', { body: { id: 1, how } })
  await down('down')
  await pass(30 * DAY + 5)
  expect((await order(who, { plan_id: monthly().id })).status).toBe(409)
  expect((await act(who, service.id, 'renew', { mode: 'renew', order_key: newKey() })).status).toBe(502)
  expect([balanceOf(who), (await owned(who))[0]!.status]).toEqual([200_000, 'active'])
  await down('up')
  await pass(5 * 60 + 5)
  await expect.poll(() => balanceOf(who)).toBe(121_000)
})

test('renewing starts from zero, adding keeps what is left, another plan takes its place', async () => {
  await set({ renew_discount_pct: 15 })
  const {
    who,
    service: { id, expiry_at },
  } = await withService('mover', 1_000_000)
  const spent = async (body: object): Promise<unknown> => {
    const before = balanceOf(who)
    const answer = await act(who, id, 'renew', { order_key: newKey(), ...body })
    return answer.body.error ?? before - balanceOf(who)
  }
  await pass(10 * DAY)
  expect(await spent({ mode: 'renew', expect: 79_000 })).toBe('قیمت عوض شده — اگر موافقی دوباره بزن')
  expect(await spent({ mode: 'renew', expect: 67_000 })).toBe(67_000)
  expect(await read(who, id)).toMatchObject({
    service: { gb: 20, gb_left: 20, expiry_at: expect.closeTo(expiry_at + 10 * DAY, -2) },
  })
  await pass(DAY)
  const left = (await owned(who))[0]!.gb_left
  expect(await spent({ mode: 'add', gb: 5, days: 3 })).toBe(23_000)
  expect((await owned(who))[0]).toMatchObject({
    gb: 25,
    days: 33,
    gb_left: expect.closeTo(left + 5, 1),
    expiry_at: expect.closeTo(expiry_at + 13 * DAY, -2),
  })
  expect(await spent({ mode: 'add', gb: 500, days: 3 })).toContain('فروخته نمی‌شود')
  const national = monthly({ service_type: 'national', gb: 60, days: 0, price: 89_500 })
  expect(await spent({ mode: 'switch', plan_id: national.id, gb: 1, days: 1 })).toBe(89_500)
  expect((await owned(who))[0]).toMatchObject({ id, service_type: 'national', gb: 60, gb_left: 60, expiry_at: null })
  const order_key = newKey()
  expect(await spent({ mode: 'switch', plan_id: national.id, order_key })).toBe(89_500)
  expect(await spent({ mode: 'switch', plan_id: national.id, order_key })).toBe(0)
})

test('a service without an end is renewed for a month, and takes no days that change nothing', async () => {
  await set({ renew_discount_pct: 0 })
  const who = await customer('endless', 1_000_000)
  const spent = async (id: number, body: object): Promise<unknown> => {
    const before = balanceOf(who)
    const answer = await act(who, id, 'renew', { order_key: newKey(), ...body })
    return answer.body.error ?? before - balanceOf(who)
  }
  const plan = monthly({ days: 0, price: 150_000 })
  await order(who, { plan_id: plan.id })
  const { id } = (await owned(who))[0]!
  // An older build's request, with the price that it shows.
  expect(await spent(id, { mode: 'add', gb: 5, days: 7, expect: 27_000 })).toContain('فقط حجم')
  expect(await spent(id, { mode: 'add', gb: 5, days: 0, expect: 20_000 })).toBe(20_000)
  expect((await owned(who))[0]).toMatchObject({ gb: 25, days: 0, expiry_at: null })
  const price = monthly().price - 500
  expect(await spent(id, { mode: 'renew', expect: price })).toBe(price)
  expect((await owned(who))[0]).toMatchObject({ gb_left: 20, days: 30, expiry_at: expect.any(Number) })

  await order(who, { plan_id: monthly({ gb: 0, days: 0, price: 300_000 }).id })
  expect(await spent((await owned(who))[0]!.id, { mode: 'renew', expect: 300_000 })).toContain('تمدید نمی‌خواهد')
})

test('the free test account: once for each person', async () => {
  const guest = await ask('GET /test-account')
  expect(guest.body).toMatchObject({ enabled: false, can_claim: false })
  await set({ test_enabled: 1, test_mb: 200, test_hours: 6 })
  const newbie = await customer('newbie')
  expect((await ask('GET /test-account', { as: newbie })).body).toMatchObject({
    enabled: true,
    can_claim: true,
    mb: 200,
    hours: 6,
  })
  await panel({ how: 'slow', ms: 50 })
  const claims = await Promise.all(
    [1, 2].map(() => ask<{ service_id: number; links: string[] }>('POST /test-account/claim', { as: newbie })),
  )
  expect(new Set(claims.map(({ status }) => status))).toEqual(new Set([200, 409]))
  const { service_id, links } = claims.find(({ status }) => status === 200)!.body
  expect(reasons(links)).toEqual([])
  expect((await act(newbie, service_id, 'renew', { mode: 'renew', order_key: newKey() })).status).toBe(409)
  await pass(6 * 3600 + 5)
  await expect.poll(async () => (await owned(newbie))[0]!.status).toBe('expired')
  await set({ test_mb: 2 })
  const thrifty = await customer('thrifty')
  await ask('POST /test-account/claim', { as: thrifty })
  expect((await owned(thrifty))[0]!.gb).toBeGreaterThan(0)
})
