// @vitest-environment node
import { beforeAll, expect, test } from 'vitest'
import { auditLabel } from '../../src/admin/registry/audit-labels'
import { ask, trialServer, type Newcomer } from '../ground/trial'
import { staff } from '../staff/staff.fixture'
import '../chats'
import '.'
import '../staff'
import { balanceOf, customer, monthly, newKey, order, owned, pass } from './shop.fixture'

// Plays the staff side of the shop against a trial server and checks what a customer sees as a
// result. Requests go out as `boss` or `sara`, two accounts made once before the tests and shared
// by them. Plans, panels and settings changed in one test can still be there in the next, so tests
// clean up or reopen what later ones rely on. Many steps send the same request twice, as happens
// when an answer gets lost, and expect the second to change nothing. Others send an outdated view
// of the data and expect 409.
trialServer()

let boss: Newcomer, sara: Newcomer
/**
 * A complete, valid plan body. Tests spread it and override single fields, so that a refusal can
 * be put down to the field that was changed. The `panel_id` of `auto` leaves the choice of panel
 * to the server, while a bound plan carries a panel's id as a string.
 */
const plan = {
  title: 'ده گیگ',
  description: '',
  service_type: 'regular',
  gb: 10,
  days: 30,
  price: 50_000,
  reseller_price: 0,
  audience: 'all',
  panel_id: 'auto',
  active: true,
  tag: '',
  tag_color: 'violet',
  icon: '',
}
/**
 * A valid panel that sells only national services, which is why a regular order can't land on it.
 * The word inside the password is searched for later in the staff's own list of panels.
 */
const panel = {
  name: 'تهران',
  api_url: 'https://thr.example/x',
  username: 'root',
  sub_sample: '',
  service_type: 'national',
  type: 'marzban',
  active: true,
  manual_only: false,
  password: ' secret ',
}
/**
 * The titles in the order in which the store returns them, so one comparison checks both which
 * plans are visible and how they are sorted.
 */
const offered = async (): Promise<string[]> =>
  (await ask<{ plans: { title: string }[] }>('GET /plans', { as: sara })).body.plans.map(({ title }) => title)
/**
 * Returns only the status, so accepted and refused requests can be compared side by side in one
 * array. The sender is staff unless another account is given, and without a body none is sent, as
 * the GET requests need.
 */
const status = async (what: string, body?: object, as = boss): Promise<number> =>
  (await ask(what, { as, ...(body && { body }) })).status

beforeAll(async () => {
  boss = await staff('boss')
  sara = await customer('sara', 5000)
})

test('a customer may open none of it', async () => {
  // The bodies are empty and the ids may name nothing, yet the answer has to be 403 and not 400 or
  // 404. The check of the role must therefore come before validation and lookup on each of these
  // routes.
  for (const what of [
    'GET /admin/plans',
    'POST /admin/plans',
    'POST /admin/plans/reorder',
    'PATCH /admin/plans/1',
    'DELETE /admin/plans/1',
    'POST /admin/pricing',
    'GET /admin/discounts',
    'POST /admin/discounts',
    'DELETE /admin/discounts/1',
    'GET /admin/store',
    'GET /admin/panels',
    'GET /admin/panels/status',
    'POST /admin/panels',
    'PATCH /admin/panels/1',
    'DELETE /admin/panels/1',
    'POST /admin/panels/1/test',
    'POST /admin/manual-config',
    'GET /admin/stickers',
    'POST /admin/sticker-packs',
    'POST /admin/sticker-packs/1/items',
    'POST /admin/sticker-packs/import',
    'DELETE /admin/stickers/1',
    'POST /admin/user-stickers/1/share',
  ]) {
    // The route is compared along with its status, so a failure names the route that let the
    // customer in.
    expect([what, await status(what, what.startsWith('GET') ? undefined : {}, sara)]).toEqual([what, 403])
  }
})

test('a plan is made, moved, hidden and deleted, and the store follows', async () => {
  const make = async (more: object): Promise<number> =>
    (await ask<{ id: number }>('POST /admin/plans', { as: boss, body: { ...plan, ...more } })).body.id
  // The elements are awaited from left to right, so `one` is made before `two`, and the order
  // checked next depends on that.
  const [one, two] = [await make({}), await make({ title: 'بیست گیگ', gb: 20 })]
  expect(await offered()).toEqual(['ده گیگ', 'بیست گیگ'])
  // `ids` is the wanted order and `from` the one the sender saw. The first call turns [one, two]
  // into [two, one]. The second finds the wanted order already in place and gets 204. The third
  // wants [one, two] and claims to have seen the same, while the store holds [two, one], so it
  // gets 409.
  const order = (ids: number[], from: number[]): Promise<number> => status('POST /admin/plans/reorder', { ids, from })
  // The second time its answer had got lost; the third is a colleague who still sees the old order.
  expect([
    await order([two, one], [one, two]),
    await order([two, one], [one, two]),
    await order([one, two], [one, two]),
  ]).toEqual([204, 204, 409])
  // The refused third call has left the order alone.
  expect(await offered()).toEqual(['بیست گیگ', 'ده گیگ'])
  // Only `active` is sent, so this route takes a part of a plan. The hidden plan leaves the
  // customer's list but isn't deleted.
  await ask(`PATCH /admin/plans/${two}`, { as: boss, body: { active: false } })
  expect(await offered()).toEqual(['ده گیگ'])
  // The answer was lost, and the same tap comes again.
  expect([await make({}), (await offered()).length]).toEqual([one, 1])
  // A price of 0 is invalid input and gets 400. Panel 99 is well formed but names no panel, which
  // is a conflict with the present state and gets 409.
  expect([
    await status('POST /admin/plans', { ...plan, price: 0 }),
    await status('POST /admin/plans', { ...plan, panel_id: '99' }),
  ]).toEqual([400, 409])
  await ask(`DELETE /admin/plans/${one}`, { as: boss })
  expect(await offered()).toEqual([])
  // The same body gave back the id of the existing plan earlier. Once that plan is deleted it must
  // make a new one, or staff would be handed the id of something that is gone.
  expect(await make({})).not.toBe(one)
  // Removes the plan made just above, which is expected at the end of the staff's list, so that it
  // doesn't stay in the store for later tests.
  await ask(
    `DELETE /admin/plans/${(await ask<{ plans: { id: number }[] }>('GET /admin/plans', { as: boss })).body.plans.at(-1)!.id}`,
    { as: boss },
  )
})

test('a plan that somebody else has changed meanwhile isn’t written over; a repeat is no other’s change', async () => {
  const {
    body: { id },
  } = await ask<{ id: number }>('POST /admin/plans', { as: boss, body: { ...plan, title: 'دو نفره' } })
  // `rev` is the revision the sender last saw, 0 for a plan just made. The first change goes
  // through. The second still says 0 but asks for what is already stored, so it counts as a repeat
  // and gets 204. The third says 0 and asks for another price, so it gets 409.
  const change = { ...plan, title: 'تازه', rev: 0 }
  expect([
    await status(`PATCH /admin/plans/${id}`, change),
    await status(`PATCH /admin/plans/${id}`, change),
    await status(`PATCH /admin/plans/${id}`, { ...change, price: 1 }),
  ]).toEqual([204, 204, 409])
  await ask(`DELETE /admin/plans/${id}`, { as: boss })
})

test('a new service goes to a panel that sells its kind, and to none when all are closed', async () => {
  // A new panel without a password is refused as bad input.
  expect(await status('POST /admin/panels', { ...panel, password: undefined })).toBe(400)
  const {
    body: { id },
  } = await ask<{ id: number }>('POST /admin/panels', { as: boss, body: panel })
  // Index 1 is the new panel, since panel 1 already exists. Staff learn from `has_password` that a
  // password is set, and the search through the whole answer shows that its text isn't sent back
  // anywhere in it.
  const { body } = await ask<{ panels: object[] }>('GET /admin/panels', { as: boss })
  expect(body.panels[1]).toMatchObject({ name: 'تهران', has_password: true, has_token: false, clients: 0 })
  expect(JSON.stringify(body)).not.toContain('secret')

  // Makes a plan of the given kind at a price of 1000, leaves the panel to the server, and orders
  // it as the customer. The status tells whether a panel was found.
  const buy = async (service_type: string): Promise<number> => {
    const made = await ask<{ id: number }>('POST /admin/plans', {
      as: boss,
      body: { ...plan, service_type, price: 1000 },
    })
    return (await order(sara, { plan_id: made.body.id })).status
  }
  // Closes panel 1, which leaves only the new national panel open. A national order then succeeds,
  // and a regular one finds no panel and gets 409.
  await ask('PATCH /admin/panels/1', {
    as: boss,
    body: { ...panel, name: 'اصلی', service_type: 'both', type: '3x-ui', active: false },
  })
  expect([await buy('national'), await buy('regular')]).toEqual([200, 409])
  // Paused it needs its panel all the same.
  await ask(`POST /services/${(await owned(sara))[0]!.id}/toggle`, { as: sara, body: { enable: false } })
  // The national service sold above lives on this panel. Switching the service off doesn't release
  // the panel, so deleting it would leave the service without a home.
  expect(await status(`DELETE /admin/panels/${id}`)).toBe(409)
  // Opens panel 1 again for both kinds, because the base body has `active: true`. The regular
  // order below and the services made by hand in the next test need it.
  await ask('PATCH /admin/panels/1', {
    as: boss,
    body: { ...panel, name: 'اصلی', service_type: 'both', type: '3x-ui' },
  })
  // A plan that was bound to a panel which is gone goes wherever others do.
  const gone = (await ask<{ id: number }>('POST /admin/panels', { as: boss, body: { ...panel, name: 'موقت' } })).body.id
  const bound = await ask<{ id: number }>('POST /admin/plans', {
    as: boss,
    body: { ...plan, price: 1000, panel_id: String(gone) },
  })
  // Nothing was sold on this panel, so it may go. The plan still bound to it is regular, and panel
  // 1 takes the order because the other open panel sells only national services.
  expect(await status(`DELETE /admin/panels/${gone}`)).toBe(204)
  expect((await order(sara, { plan_id: bound.body.id })).status).toBe(200)
})

test('a service made by hand costs nothing and stands among its owner’s', async () => {
  const made = { user: '@sara', panel_id: '1', service_type: 'regular', gb: 0, days: 0, note: 'هدیه' }
  const { body } = await ask<{ for: string; links: string[] }>('POST /admin/manual-config', { as: boss, body: made })
  expect([body.for, body.links.length > 0]).toEqual(['sara', true])
  const links = async (key: string): Promise<unknown> =>
    (await ask('POST /admin/manual-config', { as: boss, body: { ...made, key } })).body.links
  // The key identifies one request. Sent twice it returns the same links, so no second service is
  // made, while a different key with an otherwise equal body makes another service with links of
  // its own.
  expect(await links('one-request')).toEqual(await links('one-request'))
  expect(await links('another-request')).not.toEqual(await links('one-request'))
  // The number that people read on their own page.
  expect(
    (await ask('POST /admin/manual-config', { as: boss, body: { ...made, user: `#${sara.user.public_id}` } })).body,
  ).toMatchObject({ for: 'sara' })
  // An owner who doesn't exist gets 404, and a panel that doesn't exist gets 409.
  expect([
    await status('POST /admin/manual-config', { ...made, user: '#999' }),
    await status('POST /admin/manual-config', { ...made, panel_id: '9' }),
  ]).toEqual([404, 409])
})

test('a code is made once, used, switched off', async () => {
  const code = { code: 'YALDA', kind: 'percent', value: 20, max_uses: 0, expires_days: 7, per_user_once: true }
  // The second time its answer had got lost.
  expect([await status('POST /admin/discounts', code), await status('POST /admin/discounts', code)]).toEqual([200, 200])
  // The same code with another value is no repeat but a clash, hence 409. A percentage of 101 is
  // out of range and gets 400.
  expect([
    await status('POST /admin/discounts', { ...code, value: 30 }),
    await status('POST /admin/discounts', { ...code, code: 'B', value: 101 }),
  ]).toEqual([409, 400])
  const { id } = (await ask<{ codes: { id: number }[] }>('GET /admin/discounts', { as: boss })).body.codes[0]!
  const bought = (await ask<{ id: number }>('POST /admin/plans', { as: boss, body: plan })).body.id
  // The code is typed in lower case here though it was made in capitals, so the lookup has to
  // ignore case.
  const price = async (): Promise<unknown> =>
    (await ask('POST /discounts/check', { as: sara, body: { plan_id: bought, code: 'yalda' } })).body.final
  // 20 percent of 50,000 is 10,000, which leaves 40,000.
  expect(await price()).toBe(40_000)
  const off = async (): Promise<unknown> =>
    (await ask(`PATCH /admin/discounts/${id}`, { as: boss, body: { active: false } })).body
  // A colleague taps it in an older list.
  expect([await off(), await off()]).toEqual(['', { already: true }])
  // Once the code is off, the check answers without a final price.
  expect(await price()).toBeUndefined()
  await ask(`DELETE /admin/discounts/${id}`, { as: boss })
  const { audit } = (await ask<{ audit: { action: string; target: string }[] }>('GET /admin/audit', { as: boss })).body
  // The newest deed comes first. Making the code and switching it off were each sent twice, yet
  // each appears once, so a repeat must leave no entry of its own.
  const told = audit.filter(({ target }) => target === 'YALDA').map(({ action }) => auditLabel(action))
  expect(told).toEqual(['حذف کد تخفیف', 'خاموش کردن کد تخفیف', 'کد تخفیف تازه'])
})

test('rates and shelves reach the store', async () => {
  const rates = {
    price_regular_gb: '5000',
    price_regular_day: '0',
    price_national_gb: '1',
    price_national_day: '1',
    reseller_discount_pct: '5',
    renew_gb_steps: '5,10',
    renew_day_steps: '7',
    renew_discount_pct: '0',
    custom_gb_min: '10',
    custom_gb_max: '50',
    custom_gb_step: '10',
    custom_days: '30',
  }
  // In the second body the smallest size, 60, lies above the largest, 50, so the bounds are
  // checked against each other and not only one by one.
  expect([
    await status('POST /admin/pricing', rates),
    await status('POST /admin/pricing', { ...rates, custom_gb_min: '60' }),
  ]).toEqual([204, 400])
  await ask('POST /admin/settings', {
    as: boss,
    body: { nat_enabled: '0', nat_msg: 'فردا برمی‌گردد', store_default_tab: 'services' },
  })
  // The rates are sent as strings and come back as numbers. `gb_min` is still 10, which shows that
  // the refused body with 60 wasn't stored in part.
  expect((await ask('GET /plans', { as: sara })).body).toMatchObject({
    pricing: { regular: { gb: 5000 }, builder: { gb_min: 10 } },
    types: { national: false },
    nat_msg: 'فردا برمی‌گردد',
    store: { default_tab: 'services' },
  })
})

test('requests for services reach whom staff have chosen for them', async () => {
  const helper = await customer('helper', 0)
  // Opens a request and returns the resulting chat as text, just as the customer's own list shows
  // it, so that a search for a username tells whom the request has reached.
  const asked = async (): Promise<string> => {
    const {
      body: { chat_id },
    } = await ask<{ chat_id: number }>('POST /shop/service-request', { as: sara, body: { id: 'other' } })
    return JSON.stringify(
      ((await ask('GET /chats', { as: sara })).body as { chats: { id: number }[] }).chats.find(
        ({ id }) => id === chat_id,
      ),
    )
  }
  expect(await asked()).toContain('boss')
  // A name without an account is refused. The helper was made as a plain customer, so whoever is
  // chosen needn't belong to the staff.
  expect([
    await status('POST /admin/settings', { store_support_user: 'nobody' }),
    await status('POST /admin/settings', { store_support_user: 'helper' }),
  ]).toEqual([400, 204])
  expect([helper.user.username, await asked()]).toEqual(['helper', expect.stringContaining('helper')])
})

test('a pack is filled up to its cap, offered to everybody, and hidden again', async () => {
  const {
    body: { pack },
  } = await ask<{ pack: { id: number } }>('POST /admin/sticker-packs', {
    as: boss,
    body: { title: 'گربه‌ها', kind: 'sticker' },
  })
  // One picture and one video go up in a single request. The picture is added and the video
  // refused, so a bad file doesn't spoil the good one beside it.
  const files = new FormData()
  for (const [type, bytes] of [
    ['image/gif', 'GIF89a'],
    ['video/mp4', 'x'],
  ] as const)
    files.append('files', new File([bytes], 'a', { type }))
  // The second time its answer had got lost.
  for (let times = 0; times < 2; times++)
    expect((await ask(`POST /admin/sticker-packs/${pack.id}/items`, { as: boss, body: files })).body).toEqual({
      added: 1,
      refused: 1,
      dropped: 0,
    })
  const { packs } = (await ask<{ packs: { id: number; stickers: object[] }[] }>('GET /admin/stickers', { as: boss }))
    .body
  // Both uploads reported one file added, yet the pack holds a single sticker: the repeat gets the
  // earlier counts without storing the picture again.
  expect(packs.find(({ id }) => id === pack.id)!.stickers).toHaveLength(1)
  const panelOf = async (): Promise<string> =>
    JSON.stringify(((await ask('GET /stickers', { as: sara })).body as { packs: unknown }).packs)
  // The customer installs a different pack. The new one isn't in her panel yet, and appears below
  // without her installing it, once it is a default and not hidden.
  await ask('POST /stickers/packs/2/install', { as: sara, body: { on: true } })
  expect(await panelOf()).not.toContain('گربه‌ها')
  await ask(`PATCH /admin/sticker-packs/${pack.id}`, {
    as: boss,
    body: { title: 'گربه‌ها', is_default: true, hidden: false },
  })
  expect(await panelOf()).toContain('گربه‌ها')
  // `is_default` stays true here, so this shows that `hidden` outweighs it.
  await ask(`PATCH /admin/sticker-packs/${pack.id}`, {
    as: boss,
    body: { title: 'گربه‌ها', is_default: true, hidden: true },
  })
  expect(await panelOf()).not.toContain('گربه‌ها')

  const bring = (): Promise<{ body: { job: string } }> =>
    ask<{ job: string }>('POST /admin/sticker-packs/import', {
      as: boss,
      body: { url: 'https://t.example/addstickers/Cats' },
    })
  // The import is asked for twice and the job of the second answer is followed. That only one pack
  // titled `Cats` turns up later shows that the two requests didn't import it twice.
  await bring()
  const {
    body: { job },
  } = await bring()
  const look = async (): Promise<unknown> =>
    (await ask(`GET /admin/sticker-packs/import/${job}`, { as: boss })).body.state
  const fetched = async (): Promise<number> =>
    (await ask<{ packs: { title: string }[] }>('GET /admin/stickers', { as: boss })).body.packs.filter(
      ({ title }) => title === 'Cats',
    ).length
  expect(await look()).toBe('running')
  // The array is evaluated from left to right, so the packs are counted before the job is asked
  // about again. The first 1 shows that the import finishes by itself, and the last that asking
  // about it adds nothing.
  await ask('POST /_control/clock', { body: { ms: 5000 } })
  // Nobody has followed it to its end.
  expect([await fetched(), await look(), await fetched()]).toEqual([1, 'done', 1])
})

test('a refund ends no renewal that was paid after staff looked, and two of them give the money back once', async () => {
  const who = await customer('renewer', 200_000)
  const { id: plan_id } = monthly()
  await order(who, { plan_id })
  // The price and end as they stand before the renewal, which is the view that staff will act on.
  const [{ id, price, expiry_at }] = (await owned(who)) as [Awaited<ReturnType<typeof owned>>[0]]
  await pass(60)
  await ask(`POST /services/${id}/renew`, { as: who, body: { mode: 'renew', order_key: newKey() } })
  // Read after the renewal, so an unchanged balance below means that the refused refund gave
  // nothing back.
  const paid = balanceOf(who)
  // `from` carries the price and end that staff saw. The server can compare them with the service
  // as it is now.
  const refund = (from: object): Promise<number> => status(`POST /admin/services/${id}/refund`, { from })
  expect([await refund({ price, expiry_at }), balanceOf(who)]).toEqual([409, paid])
  const [now] = await owned(who)
  const from = { price: now!.price, expiry_at: now!.expiry_at }
  // Both refunds name the current state and run at once. Each is answered with 200, but the
  // balance grows by one price only. It is read after both have finished, because the first
  // element is awaited before the second is evaluated.
  expect([await Promise.all([refund(from), refund(from)]), balanceOf(who)]).toEqual([[200, 200], paid + now!.price])
})
