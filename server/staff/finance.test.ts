// @vitest-environment node
import { expect, test } from 'vitest'
import { accountOf } from '../accounts/accounts'
import { ask, connect, trialServer, type Answer, type Newcomer } from '../ground/trial'
import '../shop'
import { balanceOf, customer, monthly, newKey, order, owned, panel, pass, set } from '../shop/shop.fixture'
import '.'

trialServer()

const staff = async (name: string): Promise<Newcomer> => {
  const boss = await customer(name)
  accountOf(boss.user.id)!.role = 'admin'
  return boss
}
const save = (as: Newcomer, body: object): Promise<Answer<{ error?: string }>> =>
  ask('POST /admin/settings', { as, body })

test('the money tools are closed to everybody but staff', async () => {
  const reza = await customer('curious')
  for (const what of [
    'GET /admin/topups?status=pending',
    'POST /admin/topups/1/review',
    'GET /admin/services/find?q=1',
    'POST /admin/services/1/refund',
    'GET /admin/audit',
    'GET /admin/finance?range=all',
    'GET /admin/analytics',
    'GET /admin/sales',
    'GET /admin/export/users',
    'GET /admin/alerts',
    'POST /admin/alerts/seen',
    'POST /admin/settings',
  ])
    expect([what, (await ask(what, { as: reza })).status]).toEqual([what, 403])
})

test('a service is found by number or name and refunded once, at most for its price', async () => {
  const [boss, sara] = [await staff('refunder'), await customer('sara', 100_000)]
  await order(sara, { plan_id: monthly().id, custom_name: 'sara_vip' })
  const { id } = (await owned(sara))[0]!
  const find = async (q: string): Promise<unknown> =>
    (await ask<{ service?: unknown }>(`GET /admin/services/find?q=${encodeURIComponent(q)}`, { as: boss })).body.service
  expect(await find('nobody')).toBeUndefined()
  expect(await find(String(id))).toMatchObject({ email: 'sara_vip', refundable: true, user: { username: 'sara' } })

  const refund = (body?: object): Promise<Answer<{ error?: string; amount?: number }>> =>
    ask(`POST /admin/services/${id}/refund`, { as: boss, body })
  const paid = 100_000 - balanceOf(sara)
  expect((await refund({ amount: paid + 1 })).status).toBe(400)
  const link = await connect(sara)
  const told = new Promise(resolve => link.once('wallet:updated', resolve))
  expect((await refund({ amount: 50_000 })).body.amount).toBe(50_000)
  await told
  expect((await refund()).body.error).toContain('قبلاً')
  expect(balanceOf(sara)).toBe(150_000 - paid)
  expect(await find('SARA_VIP')).toMatchObject({ refundable: false, refunded: true })
  expect(
    (
      await ask<{ error: string }>(`POST /admin/services/${id}/toggle`, {
        as: boss,
        body: { enable: true, was: 'disabled' },
      })
    ).body.error,
    'seen before its money went back',
  ).toContain('برگشت')
  // Another admin's list is older, or somebody taps it on by mistake and takes that back.
  for (const taps of [[], [false], [true, false]]) {
    for (const enable of taps)
      expect((await ask(`POST /admin/services/${id}/toggle`, { as: boss, body: { enable } })).status).toBe(204)
    expect((await ask(`POST /services/${id}/toggle`, { as: sara, body: { enable: true } })).status).toBe(409)
  }

  const { period, totals, daily, top_plans, top_customers } = (
    await ask<Record<string, object>>('GET /admin/finance?range=today', { as: boss })
  ).body
  expect(period).toMatchObject({
    sales: paid - 50_000,
    refunds: 50_000,
    orders: 1,
    buyers: 1,
    services_sold: 1,
    tests: 0,
  })
  expect(totals).toMatchObject({ all_sales: paid - 50_000, wallet_liability: balanceOf(sara) })
  expect([daily, top_plans]).toMatchObject([[{ v: paid - 50_000 }], [{ name: 'ماهانه', cnt: 1 }]])
  expect(top_customers).toMatchObject([{ username: 'sara', spent: paid - 50_000, orders: 1 }])
  expect((await ask<Record<string, object>>('GET /admin/finance?range=yesterday', { as: boss })).body).toMatchObject({
    period: { sales: 0, orders: 0 },
    daily: [],
  })
})

test('settings of money are checked, reach the customers, and stand in the log without their secrets', async () => {
  const boss = await staff('treasurer')
  for (const wrong of [
    { payment_card: '123' },
    { min_topup: '999' },
    { topup_presets: '1,2,3,4,5,6,7,8,9' },
    { crypto_wallets: '[{"cur":"DOGE","net":"X","address":"a"}]' },
    { receipt_autoapprove_min: '0' },
  ]) {
    expect([wrong, (await save(boss, wrong)).status]).toEqual([wrong, 400])
  }
  expect(
    (
      await save(boss, {
        payment_card: '6037991122334455',
        min_topup: '20000',
        topup_presets: '50000,100000',
        bscscan_key: 'SECRETKEY',
      })
    ).status,
  ).toBe(204)
  const info = (await ask('GET /pay/info', { as: await customer('payer') })).body
  expect(info).toMatchObject({ card: '6037991122334455', min_topup: 20_000, topup_presets: [50_000, 100_000] })
  const { audit } = (
    await ask<{ audit: { action: string; target: string; actor: string }[] }>('GET /admin/audit?limit=100&kind=admin', {
      as: boss,
    })
  ).body
  expect(audit[0]).toMatchObject({ action: 'admin.settings', actor: 'treasurer' })
  expect(audit[0]!.target.split(',')).toEqual(expect.arrayContaining(['payment_card:••••4455', 'bscscan_key:changed']))
  expect(JSON.stringify([audit, info])).not.toContain('SECRETKEY')

  await save(boss, { usd_rate_mode: 'auto', usd_toman: '90000' })
  const rate = async (): Promise<unknown> => (await ask('GET /pay/info', { as: boss })).body.usd_toman
  expect(await rate()).toBeGreaterThan(90_000)
  await ask('POST /_control/market', { body: { rate: 0 } })
  expect(await rate()).toBe(0)
})

test('only whoever buys for the first time after a free test was won by it', async () => {
  const boss = await staff('analyst')
  await set({ test_enabled: 1 })
  const [old, won, idle] = [await customer('old', 200_000), await customer('won', 200_000), await customer('idle')]
  const buy = (who: Newcomer): Promise<unknown> => order(who, { plan_id: monthly().id })
  await buy(old)
  await pass(60)
  for (const who of [old, won, idle]) await ask('POST /test-account/claim', { as: who })
  await buy(old)
  await buy(won)
  expect((await ask<{ conversion: object }>('GET /admin/analytics', { as: boss })).body.conversion).toEqual({
    testers: 3,
    converted: 1,
    rate: 33,
  })
})

test('the log goes back page by page and by kind', async () => {
  const boss = await staff('reader')
  for (const way of ['users', 'sales', 'topups']) await ask(`GET /admin/export/${way}`, { as: boss })
  const read = async (query: string): Promise<{ id: number; target: string }[]> =>
    (await ask<{ audit: { id: number; target: string }[] }>(`GET /admin/audit?${query}`, { as: boss })).body.audit
  const [newest] = (await read('limit=1&kind=admin')) as [{ id: number; target: string }]
  expect(newest.target).toBe('topups')
  expect(await read(`limit=2&kind=admin&before=${newest.id}`)).toMatchObject([{ target: 'sales' }, { target: 'users' }])
  expect((await read('limit=100&kind=money')).some(({ target }) => target === 'topups')).toBe(false)
})

test('an export opens in a spreadsheet, and nobody’s name becomes a formula there', async () => {
  const boss = await staff('clerk')
  const trickster = await customer('trickster')
  Object.assign(accountOf(trickster.user.id)!, { display_name: '=HYPERLINK("http://x")', phone: '+989120000000' })
  const { body, headers } = await ask<string>('GET /admin/export/users', { as: boss })
  expect(headers.get('Content-Type')).toContain('text/csv')
  expect(body).toContain(`"trickster","'=HYPERLINK(""http://x"")","+989120000000"`)
  expect(body).not.toContain(accountOf(trickster.user.id)!.salt)
})

test('staff hear of a lost panel and a full disk once for each time it happens', async () => {
  const boss = await staff('watcher')
  const alerts = async (kind: string): Promise<{ n?: number; unseen?: number }> => {
    const { kinds } = (
      await ask<{ kinds: { kind: string; n: number; unseen: number }[] }>('GET /admin/alerts', { as: boss })
    ).body
    return kinds.find(one => one.kind === kind) ?? {}
  }
  await set({ test_enabled: 1 })
  await panel({ how: 'down' })
  await ask('POST /_control/machine', { body: { disk: 95 } })
  for (const _ of [1, 2]) await pass(61)
  await expect.poll(() => alerts('پنل')).toMatchObject({ n: 1, unseen: 1 })
  expect(await alerts('فضای دیسک')).toMatchObject({ n: 1 })
  expect((await ask('POST /admin/alerts/seen', { as: boss })).status).toBe(204)
  await panel({})
  await pass(61)
  await panel({ how: 'down' })
  await pass(61)
  await expect.poll(() => alerts('پنل')).toMatchObject({ n: 2, unseen: 1 })
  await panel({})
})

test('what one of the staff does reaches the open pages of the others', async () => {
  const [one, other] = [await staff('one_desk'), await staff('other_desk')]
  const who = await customer('between')
  const heard: string[] = []
  for (const desk of [one, other])
    (await connect(desk)).on('admin:deed', ({ user_id }: { user_id: number }) => {
      if (user_id === who.user.id) heard.push(desk.user.username)
    })
  const path = `POST /admin/users/${who.user.id}/wallet`
  await ask(path, { as: one, body: { amount: 5000, key: newKey() } })
  await expect.poll(() => heard).toEqual(['other_desk'])
  await ask(path, { as: other, body: { amount: 5000, key: newKey() } })
  await expect.poll(() => heard).toEqual(['other_desk', 'one_desk'])
})

test('what waits for staff leaves news out, and counts nothing twice', async () => {
  const boss = await staff('receiver')
  const link = await connect(boss)
  const news: unknown[] = []
  link.on('admin:alert', ({ news: is }: { news: boolean }) => {
    news.push(is)
  })
  const total = async (): Promise<number> =>
    (await ask<{ needs: { total: number } }>('GET /admin/home', { as: boss })).body.needs.total
  const before = await total()
  const ana = await customer('ana')
  expect(await total()).toBe(before)
  await ask('POST /tickets', { as: ana, body: { subject: 'کمک', body: 'وصل نمی‌شود' } })
  expect(await total()).toBe(before + 1)
  await expect.poll(() => news).toEqual([true, false])
})

test('one word means one number, on the dashboard, in the reports and in the table to take along', async () => {
  const boss = await staff('auditor')
  const rich = await customer('rich', 10_000_000)
  await order(rich, { plan_id: monthly().id })
  await ask('POST /admin/manual-config', {
    as: boss,
    body: { user: '@rich', panel_id: '1', service_type: 'regular', gb: 1, days: 1, note: '' },
  })
  // Not a day later, and in the week before by the calendar.
  await pass(7 * 86_400 - 300)
  await set({ pro_enabled: 1, pro_sale_on: 1, pro_plans: [{ days: 30, price: 99_000 }] })
  expect(
    (await ask('POST /pro/buy', { as: rich, body: { plan: 0, days: 30, price: 99_000, order_key: 'pro-of-the-rich' } }))
      .status,
  ).toBe(200)

  const read = async (path: string): Promise<Record<string, never>> =>
    (await ask<Record<string, never>>(`GET /admin/${path}`, { as: boss })).body
  const { kpis } = (await read('overview')) as unknown as { kpis: Record<string, number> }
  const all = (await read('sales')) as unknown as Record<string, number>
  const [week, ever] = await Promise.all(
    ['7d', 'all'].map(
      async range => ((await read(`finance?range=${range}`)) as unknown as { period: Record<string, number> }).period,
    ),
  )
  expect([kpis.revenue_7d, all.revenue_7d]).toEqual([week!.sales, week!.sales])
  expect([all.revenue_purchases, all.configs_sold, all.configs_active]).toEqual([
    ever!.sales,
    ever!.services_sold,
    kpis.configs_active,
  ])
  expect(ever!.services_sold, 'a gift isn’t sold').toBeLessThanOrEqual(ever!.orders!)
  const { body: table } = await ask<string>('GET /admin/export/sales', { as: boss })
  expect(
    table
      .trim()
      .split('\r\n')
      .slice(1)
      .reduce((sum, row) => sum + Number(row.split(',').at(-1)), 0),
  ).toBe(ever!.sales)
})
