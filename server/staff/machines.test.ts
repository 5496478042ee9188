// @vitest-environment node
import { beforeAll, expect, test } from 'vitest'
import { codeAt } from '../accounts/two-factor'
import { now } from '../ground/clock'
import { ask, newcomer, PASSWORD, trialServer, type Newcomer } from '../ground/trial'
import '../shop'
import '../chats'
import '.'
import { staff } from './staff.fixture'

trialServer()

let boss: Newcomer, sara: Newcomer
/**
 * Reads as the boss and gives back the body alone; a refusal would show up as a body that doesn't
 * match, not as a status.
 */
const get = async <T = Record<string, unknown>>(path: string): Promise<T> =>
  (await ask<T>(`GET /admin${path}`, { as: boss })).body
/**
 * The counterpart for deeds: it gives back the status alone, which is why whole rows of calls
 * below can be compared with lists of numbers.
 */
const post = async (path: string, body?: object): Promise<number> =>
  (await ask(`POST /admin${path}`, { as: boss, ...(body && { body }) })).status
/**
 * Moves the trial's clock instead of waiting. The route counts in milliseconds, so `pass(13)`
 * sends 13,000.
 */
const pass = (seconds: number): Promise<unknown> => ask('POST /_control/clock', { body: { ms: seconds * 1000 } })

beforeAll(async () => {
  boss = await staff('boss')
  sara = await newcomer('sara')
})

test('a customer may open none of it', async () => {
  for (const what of [
    'GET /admin/maint',
    'GET /admin/tunnel/status',
    'GET /admin/tunnel/thrift',
    'GET /admin/transparent/status',
    'GET /admin/tg',
    'GET /admin/tg/diag',
    'GET /admin/backups',
    'GET /admin/backups/x',
    'GET /admin/move',
    'GET /admin/move/file/db',
    'POST /admin/tunnel/start',
    'POST /admin/tunnel/add',
    'POST /admin/tunnel/frpc',
    'POST /admin/transparent/on',
    'POST /admin/tg/test',
    'POST /admin/backups',
    'POST /admin/backups/supabase',
    'POST /admin/move/unlock',
  ]) {
    // The path is compared along with the status, so a failure names the route that let her in.
    expect([what, (await ask(what, { as: sara, ...(what.startsWith('POST') && { body: {} }) })).status]).toEqual([
      what,
      403,
    ])
  }
})

test('a closed app lets only staff in', async () => {
  await post('/settings', { maintenance: '1', maintenance_msg: 'تا ساعتِ ۶' })
  expect((await ask('GET /chats', { as: sara })).body).toMatchObject({ maintenance: true, error: 'تا ساعتِ ۶' })
  // Opens the app again, as Sara needs it in the next step, and closes one section in the same
  // request.
  expect(await post('/settings', { maintenance: '0', hidden_sections: '["wallet"]' })).toBe(204)
  expect((await ask('GET /config', { as: sara })).body).toMatchObject({ hidden_sections: ['wallet'] })
  // `settings` isn't among the keys that `hidden_sections` allows in maintenance.ts, so its check
  // answers with a message and nothing is closed.
  expect(await post('/settings', { hidden_sections: '["settings"]' })).toBe(400)
})

test('the tunnel is tested by the clock, switched by hand, and by its guard when it drops', async () => {
  interface Pick {
    pick: { rows: { name: string; grade: string }[]; test: { running?: boolean; current?: string } }
  }
  await post('/tunnel/pick-test')
  // After 13 seconds the test is still under way; 40 more and there is a grade for each of the
  // three ways.
  await pass(13)
  expect((await get<Pick>('/tunnel/pick')).pick.test).toMatchObject({ running: true, current: 'white-hel-1' })
  await pass(40)
  expect((await get<Pick>('/tunnel/pick')).pick.rows.map(({ grade }) => grade)).toEqual(['stable', 'stable', 'dead'])
  // The calls in the list run one after the other: the way that can't be started is refused first,
  // then `white-fra-3` takes over. The failures that follow therefore hit `white-fra-3`.
  expect([
    await post('/tunnel/start', { name: 'reserve-2' }),
    await post('/tunnel/start', { name: 'white-fra-3' }),
  ]).toEqual([502, 204])
  for (let time = 0; time < 3; time++) await ask('POST /_control/tunnel', { body: { how: 'fail' } })
  // Staff who still see the old one at work would cut the way out without knowing it.
  expect(await post('/tunnel/delete', { name: 'white-hel-1', in_use: false })).toBe(409)
  // Nobody has chosen `white-hel-1` by hand; it is active because three failures in a row made the
  // guard leave `white-fra-3`.
  expect(await get('/tunnel/status')).toMatchObject({ running: true, active: 'white-hel-1' })
  // Two different refusals: a well-formed link whose host can't be reached gets 502, a link of
  // another scheme 400. `.invalid` is reserved and never resolves.
  expect([
    await post('/tunnel/add', { name: 'new', link: 'vless://x@host.invalid:443' }),
    await post('/tunnel/add', { name: 'new', link: 'http://x.example' }),
    await post('/tunnel/add', { name: 'new', link: 'vless://x@host.example:443' }),
  ]).toEqual([502, 400, 204])
  // The host of the link that was just accepted may stand neither in the status nor in the log;
  // joining both texts looks through them at once.
  expect(JSON.stringify(await get('/tunnel/status')) + JSON.stringify(await get('/audit'))).not.toContain(
    'host.example',
  )
})

test('transparent mode ends by itself unless it is confirmed, and never begins with family-only', async () => {
  await post('/transparent/on')
  await pass(181)
  // Unconfirmed, it is off after 181 seconds, and a confirmation that comes then is too late: 409
  // instead of switching it on again.
  expect([(await get('/transparent/status')).active, await post('/transparent/keep')]).toEqual([false, 409])
  await post('/transparent/on')
  await post('/transparent/keep')
  await pass(600)
  expect((await get('/transparent/status')).active).toBe(true)
  // Family-only ends a transparent mode that was already confirmed, and then keeps it from being
  // switched on.
  await post('/tunnel/frpc', { on: true })
  expect([(await get('/transparent/status')).active, await post('/transparent/on')]).toEqual([false, 409])
})

test('a bot’s token goes in and never comes out', async () => {
  // Has to come before the token is set: without one there is nothing to test with.
  expect(await post('/tg/test')).toBe(409)
  await post('/settings', { tg_bot_token: '123456:AA-secret', tg_admin_chat: '42' })
  expect(await post('/tg/test')).toBe(204)
  expect(await get('/tg')).toMatchObject({ token_set: true, chat: '42' })
  expect(
    JSON.stringify([await get('/tg'), await get('/audit'), (await ask('GET /_control/records')).body]),
  ).not.toContain('AA-secret')
})

test('backups are made and listed while others delete the oldest ones', async () => {
  // Twenty requests to make a backup and twenty to list them, in turn and without waiting for one
  // another, so that listing meets files that are just being deleted.
  const work = Array.from({ length: 40 }, (_, at) => ask(`${at % 2 ? 'GET' : 'POST'} /admin/backups`, { as: boss }))
  // 200 comes from listing and 204 from making; one failed request among the forty would add
  // another member to the set.
  expect(new Set((await Promise.all(work)).map(({ status }) => status))).toEqual(new Set([200, 204]))
  expect((await get<{ backups: object[] }>('/backups')).backups.length).toBeLessThanOrEqual(10)
})

test('the files that hold everything ask for the password again, for a while', async () => {
  expect(await post('/backups')).toBe(204)
  const [{ name }] = (await get<{ backups: [{ name: string }] }>('/backups')).backups
  expect((await ask(`GET /admin/backups/${name}`, { as: boss })).status).toBe(200)
  // Encoded, the slash stays inside one segment and the name reaches the route; a plain `../`
  // could be resolved before the request is sent.
  expect((await ask(`GET /admin/backups/${encodeURIComponent('../records.jsonl')}`, { as: boss })).status).toBe(404)

  const take = async (): Promise<number> => (await ask('GET /admin/move/file/db', { as: boss })).status
  // The order matters: closed at first, still closed after a wrong password, open after the right
  // one.
  expect([
    await take(),
    await post('/move/unlock', { password: 'wrong' }),
    await post('/move/unlock', { password: PASSWORD }),
    await take(),
  ]).toEqual([403, 403, 200, 200])
  await pass(601)
  expect(await take()).toBe(403)

  const { secret } = (await ask<{ secret: string }>('POST /admin/2fa/setup', { as: boss })).body
  // Worked out anew at each call, because the clock moves in between. A code belongs to a step of
  // 30 seconds: 90,000 ms is step 3.
  const code = (): string => codeAt(secret, Math.floor(now() / 30_000))
  // Whoever turns it on has just signed in.
  const anew = (await ask<Newcomer>('POST /login', { body: { username: 'boss', password: PASSWORD } })).body
  expect((await ask('POST /admin/2fa/enable', { as: anew, body: { code: code() } })).status).toBe(204)
  // Two steps on, so the code below is another than the one that switched it on.
  await pass(60)
  // The second time its answer had got lost.
  const same = { code: code() }
  // Both requests carry the very same code, and the second must not be refused as used up.
  expect([await post('/move/unlock', same), await post('/move/unlock', same), await take()]).toEqual([200, 200, 200])
  // Given shortly before the end it counts from then on.
  await pass(590)
  // By the end 610 seconds have passed since the first unlocking, which would be too long. The
  // file still opens because this second one, at 590, began the time anew.
  expect(await post('/move/unlock', { code: code() })).toBe(200)
  await pass(20)
  expect(await take()).toBe(200)
})
