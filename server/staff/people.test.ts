// @vitest-environment node
import { beforeAll, expect, test } from 'vitest'
import { accountOf } from '../accounts/accounts'
import '../accounts/password-help'
import { codeAt } from '../accounts/two-factor'
import '../chats'
import { now } from '../ground/clock'
import { ask, connect, newcomer, PASSWORD, restart, trialServer, type Answer, type Newcomer } from '../ground/trial'
import '../shop'
import { balanceOf, customer, monthly, newKey, order, owned, pass, panel, read, set } from '../shop/shop.fixture'
import '.'

trialServer()
let boss: Newcomer
beforeAll(async () => {
  boss = await customer('boss', 1_000_000)
  // Written straight into the account, since there is no admin yet who could give the role. It
  // works because the test and its server share the same accounts.
  accountOf(boss.user.id)!.role = 'admin'
})

/**
 * The fields that the answers of the staff's routes may have, put together; each route fills a few
 * of them, so all are optional.
 */
interface Said {
  error?: string
  duplicate?: boolean
  balance?: number
  done?: number
  skipped?: number
  already?: number
  code?: string
  delivered?: boolean
}
/**
 * Acts as the boss unless somebody else is named. Without a body the field is left out altogether,
 * as the GET requests need it.
 */
const staff = (what: string, body?: object, as = boss): Promise<Answer<Said>> =>
  ask<Said>(what, { as, ...(body && { body }) })

test.each([
  'GET /admin/users/1/detail',
  'GET /admin/online',
  'GET /admin/users/deleted',
  'POST /admin/users/1/status',
  'POST /admin/users/1/role',
  'POST /admin/users/1/message',
  'POST /admin/users/1/wallet',
  'POST /admin/users/1/reseller',
  'POST /admin/users/1/logout-all',
  'POST /admin/users/1/reset-password',
  'DELETE /admin/users/1',
  'POST /admin/users/1/purge',
  'POST /admin/users/bulk',
  'POST /admin/users/1/pro',
  'POST /admin/users/1/limits',
  'POST /admin/users/1/usage-reset',
  'GET /admin/reports',
  'POST /admin/reports/1/resolve',
  'GET /admin/reseller-requests',
  'POST /admin/reseller-requests/1/review',
  'GET /admin/recovery-requests',
  'POST /admin/recovery-requests/1',
  'GET /admin/services/1/live',
  ...['toggle', 'renew', 'edit', 'reset', 'rotate', 'delete'].map(deed => `POST /admin/services/1/${deed}`),
])('%s is not for customers', async what => {
  // Each row makes its own customer, so the name has to differ every time; the hyphens of the key
  // are replaced to suit a username.
  const plain = await newcomer(`plain_${newKey().replaceAll('-', '_')}`)
  // The bodies are empty and nothing is prepared for id 1, so a 400 or 404 would mean that the
  // route looked at the request before it looked at who sent it.
  expect((await staff(what, what.startsWith('GET') ? undefined : {}, plain)).status).toBe(403)
})

test('whoever is banned is out at once on every device, and stays out until staff let them in again', async () => {
  const reza = await newcomer('reza')
  const link = await connect(reza)
  // Listening begins before the ban, else the disconnection could come before anybody waits for
  // it.
  const out = new Promise(resolve => {
    link.once('disconnect', resolve)
  })
  const ban = (status: string, id = reza.user.id): Promise<Answer<Said>> =>
    staff(`POST /admin/users/${id}/status`, { status })
  await ban('banned')
  // Without a disconnection this never goes on, and the test fails by running out of time.
  await out
  // The session from before the ban is worth nothing any more, not just the open connection.
  expect((await ask('GET /wallet', { as: reza })).status).toBe(401)
  const enter = (): Promise<Answer<Said>> =>
    ask<Said>('POST /login', { body: { username: 'reza', password: PASSWORD } })
  // The password is right, so the 403 comes from the ban, and the message says so.
  expect(await enter()).toMatchObject({ status: 403, body: { error: expect.stringContaining('مسدود') as string } })
  await ban('active')
  expect((await enter()).status).toBe(200)
  // The boss can't be shut out this way, not even by their own hand.
  expect((await ban('banned', boss.user.id)).status).toBe(409)
})

test('a credit whose answer got lost lands once; another sum under its name is refused; the open page hears of it', async () => {
  const sara = await customer('sara', 10_000)
  const link = await connect(sara)
  // Set up before the credit is sent, so the event can't slip by.
  const told = new Promise(resolve => {
    link.once('wallet:updated', resolve)
  })
  const key = newKey()
  const credit = (amount: number, same = key): Promise<Answer<Said>> =>
    staff(`POST /admin/users/${sara.user.id}/wallet`, { amount, note: 'هدیه', key: same })
  // Both carry the same key and set out together, so the second may arrive while the first is
  // still being worked on. 10,000 and one credit of 50,000 make 60,000.
  const [one, again] = await Promise.all([credit(50_000), credit(50_000)])
  expect([one.body, again.body, balanceOf(sara)]).toEqual([
    { balance: 60_000, duplicate: false },
    { balance: 60_000, duplicate: true },
    60_000,
  ])
  // The page is told the amount that was added, not the new balance.
  expect(await told).toEqual({ amount: 50_000 })
  // The key already stands for 50,000. Answering as for a repeat would make staff believe that
  // 70,000 had arrived.
  expect((await credit(70_000)).status).toBe(409)
  // A new key, so it is judged by itself: 60,000 can't cover 90,000.
  expect((await credit(-90_000, newKey())).status).toBe(402)
  // Neither refusal has moved any money.
  expect(balanceOf(sara)).toBe(60_000)
})

test('a credit is refused when the wallet has changed since staff looked, also to the same sum; a repeat is no change', async () => {
  const mina = await customer('changed')
  const key = newKey()
  // `from` is the number of entries that the wallet had when staff looked: 0 at first, 1 after the
  // credit, 2 after the debit.
  const adjust = (amount: number, from: number, same = newKey()): Promise<Answer<Said>> =>
    staff(`POST /admin/users/${mina.user.id}/wallet`, { amount, key: same, from })
  // The second call still says 0 although there is one entry by now. It passes because a known key
  // is answered before `from` is compared.
  const credits = [await adjust(30_000, 0, key), await adjust(30_000, 0, key)]
  expect(credits.map(({ status }) => status)).toEqual([200, 200])
  // Spent at once: the balance alone says what it said before.
  await adjust(-30_000, 1)
  // The balance is 0 as it was at the start, but there are two entries. The refusal brings them
  // along, newest first, so staff can see what happened.
  expect(await adjust(30_000, 0)).toMatchObject({
    status: 409,
    body: { now: { balance: 0, tx: [{ amount: -30_000 }, { amount: 30_000 }] } },
  })
  // Having seen both entries, staff may give the same sum again.
  expect([(await adjust(30_000, 2)).status, balanceOf(mina)]).toEqual([200, 30_000])
})

test('one deed for many reaches each once, also after a restart, and leaves staff alone', async () => {
  const people = [await customer('one', 1000), await customer('two'), await customer('three')]
  const ids = people.map(({ user }) => user.id)
  const key = newKey()
  // The boss is in the list on purpose, and the key stays the same for every deed sent through
  // here.
  const many = (action: string, more: object = {}): Promise<Answer<Said>> =>
    staff('POST /admin/users/bulk', { action, ids: [...ids, boss.user.id], key, ...more })
  const first = await many('wallet', { amount: 5000 })
  // Four and not three: a credit reaches the boss as well. It is the ban further down that skips
  // them.
  expect(first.body).toEqual({ done: 4, skipped: 0, already: 0, duplicate: false })
  // The key has to be remembered beyond the life of the process, or the next call would pay
  // everybody twice.
  await restart()
  expect((await many('wallet', { amount: 5000 })).body).toEqual({ ...first.body, duplicate: true })
  // 1000 and 5000 for the first, 5000 for the two who began with nothing: one payment each.
  expect(people.map(balanceOf)).toEqual([6000, 5000, 5000])
  // The same key with another sum is refused, as with a single wallet.
  expect((await many('wallet', { amount: 9000 })).status).toBe(409)
  // The same sheet's next deed isn't taken for the one before.
  expect((await many('ban')).body).toMatchObject({ done: 3, skipped: 1, already: 0 })
  // With a key of its own this is no repeat, yet nobody is left to ban; those who already are
  // banned are counted apart from done and skipped.
  expect((await staff('POST /admin/users/bulk', { action: 'ban', ids, key: newKey() })).body).toMatchObject({
    done: 0,
    skipped: 0,
    already: 3,
  })
  // The wallets hold 6000, 5000 and 5000. The first can pay 6000 and ends at 0; the others would
  // fall below zero and are skipped, without stopping the deed for the rest.
  expect(
    (await staff('POST /admin/users/bulk', { action: 'wallet', amount: -6000, ids, key: newKey() })).body,
  ).toMatchObject({ done: 1, skipped: 2, already: 0 })
  // A colleague makes up for the same outage.
  const again = (from: number): Promise<Answer<Said>> =>
    staff('POST /admin/users/bulk', { action: 'wallet', amount: 5000, ids: ids.slice(1), key: newKey(), from })
  // The two wallets have one entry each, together 2. Whoever decided at 0 hasn't seen the
  // colleague's credit, and the refusal tells the present number.
  expect(await again(0)).toMatchObject({ status: 409, body: { now: 2 } })
  // 5000 on top of 5000 for these two; the first wasn't in the list and stays at 0.
  expect([(await again(2)).body.done, people.map(balanceOf)]).toEqual([2, [0, 10_000, 10_000]])
})

test('what another admin changed meanwhile is not overwritten', async () => {
  const seller = await newcomer('seller')
  const above = await newcomer('above')
  // Both have to be resellers before one can be placed under the other.
  for (const { user } of [seller, above]) await staff(`POST /admin/users/${user.id}/role`, { role: 'reseller' })
  const terms = (who: Newcomer, body: object): Promise<number> =>
    staff(`POST /admin/users/${who.user.id}/reseller`, body).then(({ status }) => status)
  // The terms as the form showed them before anybody changed them.
  const untouched = { discount: '', parent_id: '' }
  expect(await terms(seller, { discount: '25', parent_id: String(above.user.id), from: untouched })).toBe(204)
  // Still starts from the untouched terms, after 25 percent have been set. Accepting it would
  // silently undo the discount and the parent.
  expect(await terms(seller, { discount: '5', parent_id: '', from: untouched })).toBe(409)
  // The seller already stands under this one, so the two would be above each other in a circle.
  expect(await terms(above, { discount: '', parent_id: String(seller.user.id) })).toBe(400)
  // A percentage ends at 100; more would make the price negative.
  expect(await terms(seller, { discount: '101', parent_id: '' })).toBe(400)
  monthly({ price: 100_000 })
  // The terms that were accepted are in force: 100,000 less 25 percent is 75,000.
  expect((await ask<{ plans: { price: number }[]; pricing: object }>('GET /plans', { as: seller })).body).toMatchObject(
    { plans: [{ price: 75_000 }], pricing: { reseller_discount_pct: 25 } },
  )
  expect((await ask('GET /reseller/summary', { as: above })).body).toMatchObject({
    sub_resellers: [{ username: 'seller' }],
  })

  const limit = (quota_mb: unknown, from?: unknown): Promise<number> =>
    staff(`POST /admin/users/${seller.user.id}/limits`, { quota_mb, from }).then(({ status }) => status)
  // The second call still names the value from before 700 and is refused. The third asks for the
  // same -1 but names 700, and passes.
  expect([await limit(700, ''), await limit(-1, ''), await limit(-1, 700)]).toEqual([204, 409, 204])
})

test('a service: renewed once for one key, its figures replaced only as they were seen, gone with its links', async () => {
  const buyer = await customer('buyer', 500_000)
  await order(buyer, { plan_id: monthly().id })
  const [service] = await owned(buyer)
  const { id, expiry_at } = service!
  const key = newKey()
  const deed = (what: string, body: object = {}): Promise<number> =>
    staff(`POST /admin/services/${id}/${what}`, body).then(({ status }) => status)
  const renewal = { add_days: 10, add_gb: 5, key }
  // What staff saw before any renewal. It is used again further down as the outdated view.
  const seen = { gb: 20, days: 30, expiry_at }
  const renew = (more: object = {}): Promise<number> => deed('renew', { ...renewal, from: seen, ...more })
  // One key, sent twice at the same time: both are told that it worked, and one renewal is carried
  // out.
  expect(await Promise.all([renew(), renew()])).toEqual([200, 200])
  // A colleague's own, decided on the figures from before.
  expect(await renew({ key: newKey() })).toBe(409)
  // Just one of the renewals counts: 20 and 5 are 25 GB, 30 and 10 are 40 days, and the end moves
  // by 864,000 seconds.
  expect((await read(buyer, id)).service).toMatchObject({ gb: 25, days: 40, expiry_at: expiry_at + 10 * 86_400 })

  const figures = { gb: 50, days: 0, reset_traffic: true }
  // These figures would replace the service's own, and `seen` dates from before the renewal, so
  // the edit would wipe that out.
  expect(await deed('edit', { ...figures, from: seen })).toBe(409)
  const change = (): Promise<number> =>
    deed('edit', { ...figures, from: { gb: 25, days: 40, expiry_at: expiry_at + 10 * 86_400 } })
  // By the second time the service has 50 GB, so `from` no longer fits. It passes all the same,
  // because what it asks for is already so.
  expect([await change(), await change()]).toEqual([204, 204])
  // Checked at the panel, not just in the shop's own record: 50 GB go there as bytes, and 0 days
  // as an end of 0, which means no end.
  expect((await read(buyer, id)).live).toMatchObject({ totalGB: 50 * 2 ** 30, expiryTime: 0 })
  // Without `from` nothing is compared. A part of a gigabyte is kept as it is and not rounded to
  // 0, which would mean no limit.
  expect([await deed('edit', { ...figures, gb: 0.2 }), (await read(buyer, id)).service.gb]).toEqual([204, 0.2])

  // Fetched before the links are changed, since afterwards the old address can't be asked for any
  // more.
  const { sub_url } = (await read(buyer, id)).live
  expect(await deed('rotate')).toBe(204)
  expect((await fetch(sub_url)).status).toBe(404)
  await panel({ how: 'down' })
  expect((await staff(`GET /admin/services/${id}/live`)).body).toMatchObject({
    live: null,
    err: expect.stringContaining('پاسخ نمی‌دهد') as string,
  })
  // A service isn't dropped from the books while its panel can't be told; it would go on running
  // there without an owner.
  expect(await deed('delete')).toBe(502)
  await panel({})
  // Renewed since staff looked.
  expect(await deed('delete', { from: { price: 1, expiry_at } })).toBe(409)
  // The second time there is nothing left to delete, and that counts as done, so a lost answer
  // does no harm.
  expect([await deed('delete'), await deed('delete')]).toEqual([204, 204])
  expect(await owned(buyer)).toEqual([])
})

test('a service is seen without its panel before the page has waited too long for that', async () => {
  const buyer = await customer('waiting', 500_000)
  await order(buyer, { plan_id: monthly().id })
  const { id } = (await owned(buyer))[0]!
  await panel({ how: 'slow', ms: 20_000 })
  const seen: unknown[] = []
  // Not awaited: both requests hang on the slow panel until the clock has been moved, which
  // happens below. Each puts its answer into `seen` when it comes.
  void staff(`GET /admin/services/${id}/live`).then(({ body }) => seen.push(body))
  void read(buyer, id).then(answer => seen.push(answer))
  await expect
    .poll(async () => {
      // Each round moves the clock by 11 seconds and looks again, since at the first jump the
      // requests may not have reached the panel yet. Both answers look alike here, so it doesn't
      // matter which is first.
      await pass(11)
      return seen
    })
    .toMatchObject([{ live: null }, { live: null }])
  // Puts the panel right again for the tests that follow on the same server.
  await panel({})
})

test('a size that staff have set belongs to this time only: a renewal buys the plan again, and what is unlimited needs none', async () => {
  const buyer = await customer('weekly', 500_000)
  await order(buyer, { plan_id: monthly().id })
  const { id } = (await owned(buyer))[0]!
  const edit = (gb: number, days: number): Promise<unknown> =>
    staff(`POST /admin/services/${id}/edit`, { gb, days, reset_traffic: false })
  // Gives back just the error, so undefined means that the renewal was sold.
  const renew = async (): Promise<unknown> =>
    (await ask(`POST /services/${id}/renew`, { as: buyer, body: { mode: 'renew', order_key: newKey() } })).body.error
  await edit(20, 7)
  expect(await renew()).toBeUndefined()
  // The 7 days from staff are gone: the renewal brought the 30 days of the plan.
  expect((await owned(buyer))[0]).toMatchObject({ gb: 20, days: 30 })
  // 0 stands for no limit, here for both size and time, and the renewal is refused because there
  // is nothing to prolong.
  await edit(0, 0)
  expect(await renew()).toContain('تمدید نمی‌خواهد')
  // Limited again, it is sold as it is now.
  await edit(50, 30)
  expect(await renew()).toBeUndefined()
  // Back from no limit, it keeps the 50 GB it was given and doesn't fall back to the 20 it was
  // first bought with.
  expect((await owned(buyer))[0]).toMatchObject({ gb: 50, days: 30 })
})

test('what staff have switched off its owner neither switches on nor pays for; they hear of it on every page', async () => {
  const buyer = await customer('held', 500_000)
  await order(buyer, { plan_id: monthly().id })
  const { id } = (await owned(buyer))[0]!
  const page = await connect(buyer)
  const turn = (enable: boolean): Promise<unknown> => staff(`POST /admin/services/${id}/toggle`, { enable })
  const own = async (what: string, body: object): Promise<number> =>
    (await ask(`POST /services/${id}/${what}`, { as: buyer, body })).status
  // The owner's open page is listened to before staff switch the service off.
  const heard = new Promise(resolve => {
    page.once('wallet:updated', resolve)
  })
  await turn(false)
  await heard
  // The balance shows that the refused renewal took nothing: of 500,000 just the 79,500 of the
  // order are gone.
  expect([
    await own('toggle', { enable: true }),
    await own('renew', { mode: 'renew', order_key: newKey() }),
    balanceOf(buyer),
  ]).toEqual([409, 409, 420_500])
  // Once staff have switched it on, the owner can turn it off and on again; the block doesn't
  // outlast the staff's own.
  await turn(true)
  expect([await own('toggle', { enable: false }), await own('toggle', { enable: true })]).toEqual([204, 204])
})

test('a service whose money a colleague has given back is renewed only by who knows it', async () => {
  const buyer = await customer('refunded', 500_000)
  await order(buyer, { plan_id: monthly().id })
  const { id, gb, days, expiry_at } = (await owned(buyer))[0]!
  expect((await staff(`POST /admin/services/${id}/refund`, {})).status).toBe(200)
  // Size, days and end are the true ones in both calls; they differ in the status alone, so that
  // is what decides.
  const renew = (status: string): Promise<Answer<Said>> =>
    staff(`POST /admin/services/${id}/renew`, { add_days: 10, add_gb: 0, from: { gb, days, expiry_at, status } })
  // The figures didn't change with the refund, so without the status nobody would notice that this
  // service is no longer paid for.
  expect(await renew('active')).toMatchObject({ status: 409, body: { now: { status: 'refunded' } } })
  expect((await renew('refunded')).status).toBe(200)
})

test('days of the paid tier are granted once, and are told only while it is on', async () => {
  const { user } = await newcomer('gifted')
  const key = newKey()
  const grant = (same = key): Promise<Answer<Said>> =>
    staff(`POST /admin/users/${user.id}/pro`, { action: 'grant', days: 30, key: same, from: 0 })
  // With the tier switched off the grant is still made, but the person isn't told; the answer says
  // so with `silent`.
  await set({ pro_enabled: false })
  expect((await grant()).body).toEqual({ silent: true, duplicate: false })
  expect((await grant()).body).toMatchObject({ duplicate: true })
  // A new key makes it a second grant, and `from` 0 says that staff saw no paid days. There are
  // some by now, so it is refused.
  expect(await grant(newKey())).toMatchObject({ status: 409, body: { now: { pro: { active: true } } } })
  const limits = async (): Promise<object> =>
    (await ask<{ limits: object }>(`GET /admin/users/${user.id}/detail`, { as: boss })).body.limits
  // Three requests, one grant in the history. Whether the tier is on and whether this person has
  // days are told apart.
  expect(await limits()).toMatchObject({
    on: false,
    pro: { active: true },
    history: [{ source: 'admin', days: 30, actor: 'boss' }],
  })
  expect((await staff(`POST /admin/users/${user.id}/pro`, { action: 'revoke', from: 1 })).status).toBe(409)
  // Without `from` nothing is compared, so it goes through where the outdated one above was
  // refused.
  await staff(`POST /admin/users/${user.id}/pro`, { action: 'revoke' })
  expect(await limits()).toMatchObject({ pro: { active: false }, history: [{ source: 'revoke' }, { source: 'admin' }] })
})

test('a closed account is nameless and out, its books stay until they are wiped on purpose', async () => {
  const gone = await customer('gone', 30_000)
  const friend = await newcomer('friend')
  const { id } = gone.user
  // The chat and the request are left behind on purpose, to see what closing and wiping do to
  // things that others still look at.
  await ask('POST /chats/private', { as: friend, body: { user_id: id } })
  await ask('POST /reseller/request', { as: gone, body: { note: '' } })
  expect((await staff(`DELETE /admin/users/${id}`)).status).toBe(204)
  expect((await ask('GET /admin/reseller-requests', { as: boss })).body, 'nobody could decide on it').toEqual({
    requests: [],
  })
  expect((await ask('GET /wallet', { as: gone })).status).toBe(401)
  // The friend still finds the person, but under a general name and without a picture or text.
  expect((await ask(`GET /users/${id}`, { as: friend })).body).toMatchObject({
    user: { display_name: 'حسابِ حذف‌شده', avatar: '', bio: '' },
  })
  const closed = async (): Promise<object[]> =>
    (await ask<{ users: object[] }>('GET /admin/users/deleted', { as: boss })).body.users
  // Staff still see the old username. The one entry in the wallet, from the 30,000, is enough to
  // make the account not clean.
  expect(await closed()).toMatchObject([{ id, username: 'gone', footprint: { clean: false, wallet_tx: 1 } }])
  // Wiping takes the books along, so it has to be confirmed expressly.
  expect((await staff(`POST /admin/users/${id}/purge`, {})).status).toBe(409)
  // The confirmation alone doesn't do: this account was never closed.
  expect((await staff(`POST /admin/users/${friend.user.id}/purge`, { confirm_financial: true })).status).toBe(409)
  expect((await staff(`POST /admin/users/${id}/purge`, { confirm_financial: true })).status).toBe(204)
  expect(await closed()).toEqual([])
  // The friend's list contains a chat whose other side no longer exists, and has to open
  // nevertheless.
  expect((await ask('GET /chats', { as: friend })).status).toBe(200)
  // The name is free again.
  expect((await newcomer('gone')).user.id).not.toBe(id)
})

test('support writes into the private chat, once for a repeated request', async () => {
  const reader = await newcomer('reader')
  // The same key both times, as when the button is tapped twice; the one unread message below
  // shows that a single one was written.
  for (let tap = 0; tap < 2; tap++)
    await staff(`POST /admin/users/${reader.user.id}/message`, { text: 'سلام', key: 'hello-1234' })
  const { chats } = (
    await ask<{ chats: { id: number; type: string; unread: number; last_message: { text: string } }[] }>('GET /chats', {
      as: reader,
    })
  ).body
  expect(chats.find(({ type }) => type === 'private')).toMatchObject({ unread: 1, last_message: { text: 'سلام' } })
})

test('a forgotten password: staff see whether the number fits, never the number itself, and get the code again after a lost answer', async () => {
  const {
    user: { phone },
  } = await newcomer('lost')
  // Written the way people do, with an @ and with 0 in place of +98. It has to fit the account all
  // the same.
  await ask('POST /password/help', {
    body: { username: '@lost', phone: phone.replace('+98', '0'), note: 'آخرین خرید ۲۰ گیگ' },
  })
  // A name that doesn't exist is accepted too; it is staff who learn that there is no such
  // account.
  await ask('POST /password/help', { body: { username: 'nobody_here', phone: '0912', note: '' } })
  const { requests } = (await ask<{ requests: { id: number }[] }>('GET /admin/recovery-requests', { as: boss })).body
  expect(requests).toMatchObject([
    { username: 'lost', phone_matches: true, no_account: false, auto: false },
    { username: 'nobody_here', no_account: true },
  ])
  // Staff get `phone_matches` as the answer to the comparison; the number on the account must not
  // come along in any field.
  expect(JSON.stringify(requests)).not.toContain('+98')
  const decide = (approve: boolean): Promise<Answer<Said>> =>
    staff(`POST /admin/recovery-requests/${requests[0]!.id}`, { approve })
  // Two approvals at once must not make two codes, or the one that staff pass on might be the one
  // that doesn't work.
  const [one, again] = await Promise.all([decide(true), decide(true)])
  expect(one.body).toEqual({ delivered: false, code: expect.any(String) as string })
  expect(again.body).toEqual(one.body)
  // What has been approved can't be refused afterwards, as the code is already out.
  expect((await decide(false)).status).toBe(409)
  // An hour later the same approval no longer brings the code back.
  await pass(3600)
  expect((await decide(true)).status).toBe(409)
})

test('a colleague’s new password lets in whoever has lost the authenticator, and the log names both', async () => {
  const mate = await newcomer('mate')
  accountOf(mate.user.id)!.role = 'admin'
  const { secret } = (await ask<{ secret: string }>('POST /admin/2fa/setup', { as: mate })).body
  // The step of 30 seconds in which the present moment lies, counted from the beginning of Unix
  // time.
  const code = codeAt(secret, Math.floor(now() / 30_000))
  expect((await staff('POST /admin/2fa/enable', { code }, mate)).status).toBe(204)
  const password = 'a new password'
  const renew = (as: Newcomer): Promise<Answer<Said>> =>
    staff(`POST /admin/users/${mate.user.id}/reset-password`, { password }, as)
  // Signs in with the password alone and never gives a code, so the status tells whether the
  // second step is still asked for.
  const enter = async (): Promise<number> => (await ask('POST /login', { body: { username: 'mate', password } })).status
  // The new password is set, hence 204, but the second step stays, hence 403. Otherwise a session
  // left open would be enough to get rid of it.
  expect([(await renew(mate)).status, await enter()], 'nobody ends their own this way').toEqual([204, 403])
  expect([(await renew(boss)).status, await enter()]).toEqual([204, 200])
  const { audit } = (await ask<{ audit: object[] }>('GET /admin/audit?limit=3', { as: boss })).body
  // Newest first: the password was noted before the second step ended, and the login is the one
  // that succeeded just now.
  expect(audit).toMatchObject([
    { action: 'auth.login' },
    { action: 'auth.two_step_off', actor: 'boss', target: '@mate' },
    { action: 'admin.reset_password', actor: 'boss', target: '@mate' },
  ])
})

test('a request to become a reseller is decided once, and changes the prices', async () => {
  const keen = await newcomer('keen')
  const review = (approve: boolean): Promise<number> =>
    staff(`POST /admin/reseller-requests/${keen.user.id}/review`, { approve }).then(({ status }) => status)
  await ask('POST /reseller/request', { as: keen, body: { note: 'فروشگاه دارم' } })
  expect((await ask('GET /admin/reseller-requests', { as: boss })).body).toMatchObject({
    requests: [{ username: 'keen', note: 'فروشگاه دارم' }],
  })
  // The same decision again is a repeat and passes; the opposite one comes too late.
  expect([await review(true), await review(true), await review(false)]).toEqual([204, 204, 409])
  expect((await ask('GET /plans', { as: keen })).body).toMatchObject({ is_reseller: true })
})
