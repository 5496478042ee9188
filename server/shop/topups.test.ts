// @vitest-environment node
import { expect, test } from 'vitest'
import { accountOf } from '../accounts/accounts'
import { fileAt } from '../ground/files'
import '.'
import { addDiscount } from './discounts'
import { balanceOf, customer, DAY, monthly, order, pass, set } from './shop.fixture'
import type { ListedTopup } from './topups'
import { staff } from '../staff/staff.fixture'
import { ask, connect, restart, trialServer, type Answer, type Newcomer } from '../ground/trial'
import { means } from '../../src/core/pure/server-words'

// The tests below talk to this server over its routes and reach into its state for what no route
// answers, such as a role or a stored file.
trialServer()

type Created = ListedTopup & { card?: string; address?: string; error?: string }
/**
 * The given body is spread last, so a test names only what differs from a card request for 50,000
 * Toman.
 */
const request = (who: Newcomer, body: object = {}): Promise<Answer<Created>> =>
  ask('POST /wallet/topup', { as: who, body: { amount: 50_000, method: 'card', cur: '', ...body } })
/**
 * The wallet lists the newest request first, so index 0 is the latest one. The caller must have
 * made a request before, or this is undefined in spite of the exclamation mark.
 */
const newest = async (who: Newcomer): Promise<ListedTopup> =>
  (await ask<{ topups: ListedTopup[] }>('GET /wallet', { as: who })).body.topups[0]!

/**
 * Sixteen bytes, as many as pictureOf reads from the start of a file, so this counts as a picture
 * without being a whole one.
 */
const PNG = Buffer.from('89504e470d0a1a0a0000000d49484452', 'hex')
/**
 * Any bytes go out under a jpg name and type, so what the server accepts or refuses depends on the
 * content alone. A string becomes a plain form field, which is how a transaction code is sent.
 */
function send(who: Newcomer, id: number, field: string, value: Buffer | string): Promise<Answer<{ error?: string }>> {
  const form = new FormData()
  if (typeof value === 'string') form.set(field, value)
  else form.set(field, new File([new Uint8Array(value)], 'receipt.jpg', { type: 'image/jpeg' }))
  return ask(`POST /wallet/topup/${id}/receipt`, { as: who, body: form })
}

test('a card top-up: one open at a time, a picture as proof, staff decide once', async () => {
  await set({ payment_card: '6037000000000000' })
  const [sara, reza, boss] = [await customer('sara'), await customer('reza'), await customer('boss')]
  // The role is set on the account itself, and the review route then lets boss in while it answers
  // sara with 403.
  accountOf(boss.user.id)!.role = 'admin'
  // One Toman below the default minimum of 10,000. The refusal names that minimum in Persian
  // digits.
  expect((await request(sara, { amount: 9999 })).body.error).toContain('۱۰٬۰۰۰')
  const first = (await request(sara)).body
  const second = (await request(reza)).body
  expect(first).toMatchObject({ amount: 50_000, status: 'pending', has_receipt: 0, card: '6037000000000000' })
  // 50,000 Toman are 500,000 Rial, and addTopup adds at least 1, so the sum lies strictly above.
  expect(first.pay_rial).toBeGreaterThan(500_000)
  // Even if both draw the same random addition, the second is counted up past the first, because
  // the first is still open.
  expect(first.pay_rial).not.toBe(second.pay_rial)
  // Her first request is still pending, and a second open one is refused.
  expect((await request(sara)).status).toBe(409)

  // It claims to be a jpg, but its first bytes match no known picture.
  expect((await send(sara, first.id, 'receipt', Buffer.from('<svg onload=alert(1)>'))).body.error).toContain('عکس')
  // Somebody else's request looks the same as one that does not exist: 404, not 403.
  expect((await send(reza, first.id, 'receipt', PNG)).status).toBe(404)
  const review = (body: object, as = boss): Promise<Answer<{ error?: string }>> =>
    ask(`POST /admin/topups/${first.id}/review`, { as, body })
  expect((await review({ approve: true }, sara)).status).toBe(403)
  // Nothing has been sent as proof yet, so a plain approval does not go through.
  expect((await review({ approve: true })).body.error).toBe('no_receipt')
  expect((await send(sara, first.id, 'receipt', PNG)).status).toBe(204)
  expect((await newest(sara)).has_receipt).toBe(1)
  // The body also tells which receipt the reviewer had in view. One has come since, so even a
  // refusal is turned down and the request stays pending for another look.
  expect(
    (await review({ approve: false, reason: 'واریز نشده', receipt: '' })).body.error,
    'it came after staff had looked',
  ).toContain('رسیدِ تازه')

  // The status goes into the address as it stands, which lets the calls below append a search to
  // it.
  const queue = async (status: string): Promise<unknown[]> =>
    (await ask<{ topups: unknown[] }>(`GET /admin/topups?status=${status}`, { as: boss })).body.topups
  // Reza asked later and so stands first. The match also fixes the length: nothing else is
  // pending.
  expect(await queue('pending')).toMatchObject([
    { username: 'reza' },
    { username: 'sara', receipt_path: expect.stringMatching(/^\/uploads\//) as string, pay_rial: first.pay_rial },
  ])

  // The link must be open and listening before the approval, or the event would be gone before
  // anybody waits for it.
  const link = await connect(sara)
  const told = new Promise(resolve => link.once('wallet:updated', resolve))
  // The second time its answer had got lost: that is nobody else's decision.
  for (let time = 0; time < 2; time++)
    expect((await review({ approve: true, force: false, key: 'one-decision' })).status).toBe(204)
  expect(await told).toEqual({ amount: 50_000 })
  // Without the key of the earlier decision this counts as a new one, and the request has already
  // been decided.
  expect(means('decided', (await review({ approve: true })).body.error)).toBe(true)
  expect([await queue('pending'), await queue('approved')]).toMatchObject([
    [{ username: 'reza' }],
    [{ username: 'sara', reviewer_label: 'boss' }],
  ])
  // The search ignores case and a leading @ and is content with part of a name, but stays within
  // the given status.
  expect([await queue('approved&q=@SAR'), await queue('approved&q=reza')]).toMatchObject([[{ username: 'sara' }], []])
  // A single transaction proves that the repeated approval paid once. The few Rial added to tell
  // payments apart are not credited.
  expect((await ask('GET /wallet', { as: sara })).body).toMatchObject({
    balance: 50_000,
    topups: [{ status: 'approved' }],
    transactions: [{ kind: 'topup', amount: 50_000, balance_after: 50_000 }],
  })

  const { id } = await newest(reza)
  // A refusal needs no receipt: reza has sent none.
  await ask(`POST /admin/topups/${id}/review`, { as: boss, body: { approve: false, reason: 'واریز نشده' } })
  expect(await newest(reza), 'who has paid must learn of it').toMatchObject({
    status: 'rejected',
    reason: 'واریز نشده',
  })
})

test('closing a request removes its receipt and makes room for a new one', async () => {
  const mina = await customer('mina')
  const { id } = (await request(mina)).body
  await send(mina, id, 'receipt', PNG)
  // The path is read from the records, since the owner's own list says only whether there is a
  // receipt.
  const { topups } = (await ask<{ topups: { list: { receipt_path: string }[] } }>('GET /_control/records')).body
  const path = topups.list.at(-1)!.receipt_path
  // The file has to exist first, or its absence after the deletion would prove nothing.
  expect(fileAt(path)).toBeDefined()
  expect((await ask(`DELETE /wallet/topup/${id}`, { as: mina })).status).toBe(204)
  expect(fileAt(path)).toBeUndefined()
  expect((await request(mina)).status).toBe(200)
})

test('a receipt that nobody looks at is believed in time, which begins when it comes, up to a sum', async () => {
  await set({ receipt_autoapprove: 1, receipt_autoapprove_min: 15, receipt_autoapprove_max: 100_000 })
  const [small, large, unproved] = [await customer('small'), await customer('large'), await customer('unproved')]
  await send(small, (await request(small)).body.id, 'receipt', PNG)
  await send(large, (await request(large, { amount: 200_000 })).body.id, 'receipt', PNG)
  // This one sends no picture for now, so its 16 minutes of waiting below must not count.
  const { id } = (await request(unproved)).body
  await pass(10 * 60)
  expect(balanceOf(small)).toBe(0)
  // 10 and 6 minutes make 16, just past the 15 that are set.
  await pass(6 * 60)
  // The balance is polled because the clock's approval may finish after pass has returned.
  await expect.poll(() => balanceOf(small)).toBe(50_000)
  // 200,000 is above the limit of 100,000, and the other has no proof yet.
  expect([balanceOf(large), balanceOf(unproved)]).toEqual([0, 0])
  const { pushes } = (await ask<{ pushes: { payload: object }[] }>('GET /_control/pushes')).body
  expect(pushes.at(-1)!.payload).toMatchObject({ title: 'کیف پولت شارژ شد', body: '۵۰٬۰۰۰ تومان به کیف پولت اضافه شد' })
  // A picture, 10 minutes, another picture, 6 minutes: 16 since the first but only 6 since the
  // second. Each picture sets receipt_at anew, so nothing is paid yet.
  for (const waits of [10, 6]) {
    // A clearer picture has to be looked at, too.
    await send(unproved, id, 'receipt', PNG)
    await pass(waits * 60)
    expect(balanceOf(unproved)).toBe(0)
  }
  // Now the latest picture is 16 minutes old, and the sum comes in.
  await pass(10 * 60)
  await expect.poll(() => balanceOf(unproved)).toBe(50_000)
})

test('money for a closed account reaches nobody: neither staff nor the clock nor the chain can approve it, only staff refuse it', async () => {
  await set({
    receipt_autoapprove: 1,
    receipt_autoapprove_min: 15,
    receipt_autoapprove_max: 0,
    usd_toman: 100_000,
    crypto_wallets: [{ cur: 'USDT', net: 'BEP20', address: '0xabc', enabled: 1 }],
  })
  const boss = await staff('treasurer')
  const [byCard, byCoin] = [await customer('by_card'), await customer('by_coin')]
  const card = (await request(byCard)).body.id
  const coin = (await request(byCoin, { method: 'crypto', cur: 'USDT' })).body.id
  await send(byCard, card, 'receipt', PNG)
  // The accounts close only after the requests are made and the receipt is in, so the money is
  // already on its way.
  for (const { user } of [byCard, byCoin]) await ask(`DELETE /admin/users/${user.id}`, { as: boss })
  await ask('POST /_control/topups/deposit', { body: { id: coin } })
  // 20 minutes exceed the 15 set above, so an open account would have been paid by now.
  await pass(20 * 60)
  const decide = async (id: number, approve: boolean): Promise<number> =>
    (await ask(`POST /admin/topups/${id}/review`, { as: boss, body: { approve } })).status
  // Approval is tried first. The refusal that then succeeds shows that the request was still open,
  // so the 409 did not come from an earlier decision.
  for (const id of [card, coin]) expect([await decide(id, true), await decide(id, false)]).toEqual([409, 204])
  expect([byCard, byCoin].map(balanceOf)).toEqual([0, 0])
  // The next test expects a coin request to fail before it sets up a wallet of its own.
  await set({ receipt_autoapprove: 0, usd_toman: 0, crypto_wallets: [] })
})

test('coins count once enough blocks lie over them, and only the exact sum', async () => {
  const [exact, wrong] = [await customer('exact'), await customer('wrong')]
  const pay = (who: Newcomer): Promise<Answer<Created>> => request(who, { method: 'crypto', cur: 'USDT' })
  // No wallet is set for this coin yet, so coinPayment refuses before anything is stored.
  expect((await pay(exact)).status).toBe(409)
  await set({ usd_toman: 100_000, crypto_wallets: [{ cur: 'USDT', net: 'BEP20', address: '0xabc', enabled: 1 }] })
  const first = (await pay(exact)).body
  const second = (await pay(wrong)).body
  // 50,000 Toman at 100,000 a dollar make 0.5. The second request gets the next free amount,
  // because the first still holds 0.5000.
  expect([first.crypto_amount, second.crypto_amount]).toEqual(['0.5000', '0.5001'])
  expect(first).toMatchObject({ crypto_cur: 'USDT', crypto_net: 'BEP20', crypto_addr: '0xabc', address: '0xabc' })
  // 0.4 is not the 0.5001 that was asked for, so this deposit must fill nothing.
  await ask('POST /_control/topups/deposit', { body: { id: second.id, amount: '0.4' } })
  await ask('POST /_control/topups/deposit', { body: { id: first.id } })
  expect(balanceOf(exact)).toBe(0)
  // The deposit came before the restart and must still be credited after it.
  await restart()
  await pass(60)
  await expect.poll(() => balanceOf(exact)).toBe(50_000)
  expect([balanceOf(wrong), (await newest(wrong)).status]).toEqual([0, 'pending'])
  // Four characters are too few for a code, which needs at least 8. The next one has 12 and is
  // taken, though it proves nothing by itself.
  expect((await send(wrong, second.id, 'txid', '0x12')).status).toBe(400)
  expect((await send(wrong, second.id, 'txid', '0x1234567890')).status).toBe(204)

  // What has filled a wallet proves no further payment, its owner's next one included.
  const { list } = (await ask<{ topups: { list: { id: number; txid: string }[] } }>('GET /_control/records')).body
    .topups
  const { txid } = list.find(topup => topup.id === first.id)!
  const next = (await pay(exact)).body
  // As it is, in capitals and inside a link: digitsOf brings all three to the same digits.
  for (const used of [txid, txid.toUpperCase(), `https://scan.example/tx/${txid}`])
    expect((await send(exact, next.id, 'txid', used)).status).toBe(409)
  expect((await send(wrong, second.id, 'txid', txid)).status).toBe(409)
})

test('an inviter is paid when the friend first pays, not at sign-up, and only once', async () => {
  await set({ referral_reward: 20_000, signup_bonus: 5000 })
  const host = await customer('host')
  const { code } = (await ask<{ code: string }>('GET /referral', { as: host })).body
  const friend = (
    await ask<Newcomer>('POST /register', {
      body: {
        username: 'friend',
        password: 'correct horse 12',
        display_name: 'Friend',
        phone: '+989120000000',
        referral: code,
      },
    })
  ).body
  expect(friend.user.wallet_balance).toBe(5000)
  expect((await ask('GET /referral', { as: host })).body).toMatchObject({
    count: 1,
    earned: 0,
    invitees: [{ username: 'friend', reward: 0 }],
  })
  // The whole price is taken off, so this order brings no money and must earn the host nothing.
  addDiscount({ code: 'FREE', kind: 'percent', value: 100 })
  await order(friend, { plan_id: monthly().id, code: 'FREE' })
  // Nor is it paid for what somebody buys from a gift.
  expect((await order(friend, { plan_id: monthly({ price: 5000 }).id })).status).toBe(200)
  // Only the host's own sign-up gift is there: the friend's 5,000 order was paid from a gift as
  // well.
  expect(balanceOf(host)).toBe(5000)
  // Two top-ups and a later order, yet one reward: 5,000 and 20,000 make the 25,000 below.
  for (const _ of [1, 2]) {
    await request(friend, { amount: 100_000 })
    await ask('POST /_control/topups/review', { body: {} })
  }
  await order(friend, { plan_id: monthly().id })
  expect(balanceOf(host)).toBe(25_000)
  // The address book's invitation names the inviter in place of the code.
  await ask('POST /register', {
    body: {
      username: 'friend2',
      password: 'correct horse 12',
      display_name: 'Friend',
      phone: '+989120000001',
      referral: 'Host',
    },
  })
  // The name was given as Host while the account is host, so case does not matter here.
  expect((await ask('GET /referral', { as: host })).body).toMatchObject({ count: 2 })
  expect((await ask('GET /reports', { as: host })).body).toMatchObject({
    transactions: [{ kind: 'referral', amount: 20_000 }, { kind: 'signup' }],
  })
})

test('the gift for signing up goes to so many people a day behind one address; the others come in without', async () => {
  await set({ signup_bonus: 5000, bonuses_per_day: 2 })
  // A day goes by first, so that sign-ups from the tests above do not use up today's two gifts.
  await pass(DAY)
  const gifts = []
  // They sign up one after another, as the order decides who goes without.
  for (const name of ['first', 'second', 'third']) gifts.push((await customer(name)).user.wallet_balance)
  expect(gifts).toEqual([5000, 5000, 0])
  await pass(DAY)
  expect((await customer('next_day')).user.wallet_balance).toBe(5000)
  await set({ signup_bonus: 0, bonuses_per_day: '' })
})
