// @vitest-environment node
import { expect, test } from 'vitest'
import { accountOf } from '../accounts/accounts'
import { addContacts } from '../accounts/contact-book'
import '.'
import { memberOf } from './pro'
import { balanceOf, customer, DAY, newKey, pass, set } from './shop.fixture'
import { ask, trialServer, type Newcomer } from '../ground/trial'
import { means } from '../../src/core/pure/server-words'

trialServer()

interface Status {
  pro: { active: boolean; days_left: number }
  media: { used: number; left: number }
  plans: { i: number }[]
  tiers: object
}
const status = async (as: Newcomer): Promise<Status> => (await ask<Status>('GET /pro/status', { as })).body
const upload = (
  as: Newcomer,
  bytes: number,
  id?: string,
): ReturnType<typeof ask<{ error?: string; file_path?: string }>> => {
  const body = new FormData()
  body.append('file', new File([new Uint8Array(bytes)], 'a.bin'))
  return ask(`POST /upload${id ? `?id=${id}` : ''}`, { as, body })
}

test('days are paid once, for oneself and for a friend, at the price that was shown; they are added to the end', async () => {
  await set({ pro_enabled: '1', pro_plans: JSON.stringify([{ days: 30, price: 100_000 }]) })
  const [sara, mother] = [await customer('sara', 500_000), await customer('mother')]
  const plan = { plan: 0, days: 30, price: 100_000 }
  const order_key = newKey()
  const both = await Promise.all(
    [0, 1].map(() => ask<{ duplicate: boolean }>('POST /pro/buy', { as: sara, body: { ...plan, order_key } })),
  )
  expect(both.map(({ body }) => body.duplicate)).toEqual([false, true])
  expect([balanceOf(sara), (await status(sara)).pro.days_left]).toEqual([400_000, 30])
  expect((await ask('POST /pro/buy', { as: sara, body: { ...plan, price: 1, order_key: newKey() } })).status).toBe(409)
  await pass(10 * DAY)
  await ask('POST /pro/buy', { as: sara, body: { ...plan, order_key: newKey() } })
  expect((await status(sara)).pro.days_left).toBe(50)

  expect(
    (await ask('POST /pro/gift', { as: sara, body: { ...plan, to: sara.user.id, order_key: newKey() } })).status,
  ).toBe(403)
  await ask('POST /pro/gift', { as: sara, body: { ...plan, to: mother.user.id, order_key: newKey() } })
  expect([balanceOf(sara), (await status(mother)).pro.active]).toEqual([200_000, true])
})

test("the month's volume refuses what is too large, lets a smaller file go, and starts over", async () => {
  await set({ pro_enabled: '1', pro_media_on: '1', quota_free_mb: '1' })
  const reza = await customer('reza')
  // The first answer got lost.
  const [first, again] = [await upload(reza, 700_000, 'photo123'), await upload(reza, 700_000, 'photo123')]
  expect([again.status, again.body.file_path, (await status(reza)).media.used]).toEqual([
    200,
    first.body.file_path,
    700_000,
  ])
  expect(means('volume', (await upload(reza, 700_000)).body.error)).toBe(true)
  expect((await upload(reza, 100_000)).status).toBe(200)
  await pass(32 * DAY)
  expect((await status(reza)).media.used).toBe(0)
  await ask('POST /_control/where', { body: { net: 'abroad' } })
  expect((await upload(reza, 2_000_000)).status).toBe(200)
  await ask('POST /_control/where', { body: { net: 'ir' } })
})

test('whom to give a month to is found by name, number or phone; by phone only for those who may see it', async () => {
  const [nima, aunt] = [await customer('nima'), await customer('aunt')]
  accountOf(aunt.user.id)!.phone = '+989351112233'
  const found = async (q: string): Promise<number> =>
    (await ask<{ users: object[] }>(`GET /pro/gift/find?q=${encodeURIComponent(q)}`, { as: nima })).body.users.length
  const by = (): Promise<number[]> => Promise.all(['@Aunt', String(aunt.user.public_id), '۰۹۳۵ ۱۱۱ ۲۲۳۳'].map(found))
  expect(await by()).toEqual([1, 1, 0])
  addContacts(aunt.user.id, [{ name: 'نیما', phone: nima.user.phone }])
  expect(await by()).toEqual([1, 1, 1])
})

test('a hidden photo stays hidden from whoever wants to give a month', async () => {
  const [ali, shy] = [await customer('ali'), await customer('shy')]
  const hide = 'nobody'
  accountOf(shy.user.id)!.avatar = '/uploads/shy.jpg'
  await ask('PATCH /me/privacy', {
    as: shy,
    body: {
      phone_visibility: hide,
      last_seen_visibility: hide,
      profile_photo_visibility: hide,
      bio_visibility: hide,
      forward_visibility: hide,
    },
  })
  expect((await ask(`GET /pro/peer/${shy.user.id}`, { as: ali })).body).toMatchObject({ user: { avatar: '' } })
  expect((await ask('GET /pro/gift/find?q=shy', { as: ali })).body).toMatchObject({ users: [{ avatar: '' }] })
})

test('nobody is offered what they would be refused: a second trial, or days that raise nothing', async () => {
  await set({
    pro_enabled: '1',
    pro_plans: JSON.stringify([
      { days: 7, price: 0 },
      { days: 30, price: 100_000 },
    ]),
  })
  const omid = await customer('omid', 100_000)
  const offered = async (): Promise<number[]> => (await status(omid)).plans.map(({ i }) => i)
  expect(await offered()).toEqual([0, 1])
  await ask('POST /pro/buy', { as: omid, body: { plan: 0, days: 7, price: 0, order_key: newKey() } })
  expect(await offered()).toEqual([1])
  // Where staff treat everybody alike, whoever is abroad buys like the others.
  await set({ pro_abroad_exempt: '0' })
  await ask('POST /_control/where', { body: { net: 'abroad' } })
  expect(
    (await ask('POST /pro/buy', { as: omid, body: { plan: 1, days: 30, price: 100_000, order_key: newKey() } })).status,
  ).toBe(200)
  await ask('POST /_control/where', { body: { net: 'ir' } })
  memberOf(omid.user).own_mb = 300
  expect((await status(omid)).tiers).toMatchObject({ free: { media_mb: 300 }, pro: { media_mb: 300 } })
  expect(await offered()).toEqual([])
})
