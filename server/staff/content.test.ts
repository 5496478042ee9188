// @vitest-environment node
import { beforeAll, expect, test } from 'vitest'
import { ask, connect, newcomer, trialServer, type Newcomer } from '../ground/trial'
import '../shop'
import '../chats'
import '.'
import { customer, monthly, order, owned } from '../shop/shop.fixture'
import { staff } from './staff.fixture'

// Drives the routes through a trial server as staff and as customers, and checks what reaches the
// customers: pushes, configuration and chats. The tests share one server, one `boss` and one
// `sara`, and build on each other in file order: accounts, settings and the moved clock carry
// over. A new test placed in between can therefore change the numbers that later ones expect.
// Where something depends on the time of day, the clock is moved hour by hour.
trialServer()

interface Push {
  user_id: number
  payload: { title?: string; body?: string }
}
let boss: Newcomer, sara: Newcomer
/**
 * Gives what this person has been sent since the start, not just since the last call. Later tests
 * rely on new ones standing at the end.
 */
const pushes = async (who = sara): Promise<string[]> =>
  (await ask<{ pushes: Push[] }>('GET /_control/pushes')).body.pushes
    .filter(({ user_id }) => user_id === who.user.id)
    .map(({ payload }) => payload.body ?? '')
/**
 * Takes hours, fractions too: 0.5 moves the clock by 1,800,000 milliseconds.
 */
const pass = (hours: number): Promise<unknown> => ask('POST /_control/clock', { body: { ms: hours * 3_600_000 } })

beforeAll(async () => {
  boss = await staff('boss')
  sara = await newcomer('sara')
  // Gives sara a device that can be woken. The boss gets none, which is why a broadcast to both
  // later counts one sent of two targeted.
  await ask('POST /push/fcm/register', { as: sara, body: { token: 'a'.repeat(40), device: 'android' } })
})

test('a customer may open none of it', async () => {
  for (const what of [
    'POST /admin/settings',
    'POST /admin/app-icons',
    'GET /admin/start-flow',
    'POST /admin/start-flow',
    'GET /admin/broadcast/audiences',
    'POST /admin/broadcast',
    'GET /admin/notif-settings',
    'POST /admin/upload',
  ]) {
    // The route stands in the compared pair so that a failure names it. The body is empty on
    // purpose: 403 and not 400 shows that the role is checked before the input.
    expect([what, (await ask(what, { as: sara, ...(what.startsWith('POST') && { body: {} }) })).status]).toEqual([
      what,
      403,
    ])
    // Without `as` nobody is signed in, which must give 401 rather than 403.
    expect((await ask(what, what.startsWith('POST') ? { body: {} } : {})).status).toBe(401)
  }
})

// The rows break different rules, among them an unknown name, broken JSON, a number in place of
// text and a body that is no object.
test.each([
  [{ banner_kind: 'red' }],
  [{ app_windows: 'javascript:alert(1)' }],
  [{ min_app_build: 'new' }],
  [{ faq_json: '[' }],
  [{ upload_max_mb: '9' }],
  [{ notif_vol_ladder: '' }],
  [{ unknown: '1' }],
  [{ test_max: 5 }],
  ['x'],
])('settings refuse %j', async body => {
  expect((await ask('POST /admin/settings', { as: boss, body })).status).toBe(400)
})

test('what staff write is what customers read', async () => {
  await ask('POST /admin/settings', {
    as: boss,
    body: { banner_text: 'سرورِ تازه', hero_title: 'خوش آمدی', default_wallpaper: 'ocean' },
  })
  expect((await ask('GET /shop/info')).body).toMatchObject({ banner: { text: 'سرورِ تازه' } })
  expect((await ask('GET /config', { as: sara })).body).toMatchObject({
    ui: { hero_title: 'خوش آمدی' },
    me: { wallpaper: 'preset:ocean' },
  })
  // A new banner is also pushed to customers, not just shown in the shop.
  expect(await pushes()).toContain('سرورِ تازه')

  const {
    body: { flow },
  } = await ask<{ flow: { items: Record<string, unknown> } }>('GET /admin/start-flow', { as: boss })
  // The flow is sent back as it was read, with just `max` and the install step changed.
  const changed = { ...flow, max: 1, items: { ...flow.items, install: { on: false } } }
  // Refused for `max` 9 alone, since the same flow with 1 is taken right after.
  expect((await ask('POST /admin/start-flow', { as: boss, body: { flow: { ...changed, max: 9 } } })).status).toBe(400)
  expect(
    (await ask('POST /admin/start-flow', { as: boss, body: { flow: changed, gates: { install_android: true } } }))
      .status,
  ).toBe(204)
  // Switching the install step off must also clear `install_prompt`. Just one gate was sent, so
  // the other has to stay closed.
  expect((await ask('GET /config')).body).toMatchObject({
    ui: { install_prompt: false, start_flow: { max: 1, items: { install: { on: false } } } },
    gates: { install_android: true, install_ios: false },
  })
})

test('a broadcast goes once, however late it is asked for again, and to its audience only', async () => {
  const message = { title: '', body: 'تخفیفِ یلدا', audience: 'never', channel: false, important: false }
  // Calls share one key unless `more` brings another, so a second plain call is a repeat.
  const send = (more = {}): Promise<{ body: Record<string, unknown> }> =>
    ask('POST /admin/broadcast', { as: boss, body: { ...message, key: 'yalda-1234', ...more } })
  // Uses the same key as the real sending below, which must still come back with `duplicate:
  // false`.
  expect((await send({ body: '.', dry: 1 })).body).toEqual({ would_send: 1 })
  expect((await send()).body).toEqual({ sent: 1, targeted: 2, duplicate: false })
  await pass(0.5)
  // Half an hour later the first numbers come back, marked as a repeat; the single push in the
  // next check proves that nothing went out again.
  expect((await send()).body).toEqual({ sent: 1, targeted: 2, duplicate: true })
  expect((await pushes()).filter(body => body === 'تخفیفِ یلدا')).toHaveLength(1)
  // Nobody has a service yet, so `active` is empty. The new key keeps this from being answered as
  // a repeat.
  expect((await send({ audience: 'active', key: 'yalda-5678' })).body).toMatchObject({ sent: 0, targeted: 0 })

  // Here `sent` is 2 though only sara has a device: a channel post counts members.
  expect(
    (await send({ channel: true, audience: 'all', body: 'سلام به کانال', key: 'channel-1234' })).body,
  ).toMatchObject({ sent: 2, targeted: 2 })
  const {
    body: { chats },
  } = await ask<{ chats: { type: string; last_message?: { body?: string } }[] }>('GET /chats', { as: sara })
  expect(JSON.stringify(chats)).toContain('سلام به کانال')
  // Signs up after the post, so finding it in their chats shows that the sign-up hook put them
  // into the channel.
  const latecomer = await newcomer('latecomer')
  expect(JSON.stringify((await ask('GET /chats', { as: latecomer })).body)).toContain('سلام به کانال')

  // Who looks at the app hears of it too.
  await ask('POST /push/fcm/register', { as: latecomer, body: { token: 'b'.repeat(40), device: 'android' } })
  await connect(latecomer)
  await send({ audience: 'all', body: 'همین حالا', key: 'now-12345' })
  expect(await pushes(latecomer)).toContain('همین حالا')
})

test('who didn’t renew hears of it by day, and is left alone in the end', async () => {
  await ask('POST /admin/settings', {
    as: boss,
    body: {
      winback_on: '1',
      winback_include_never: '1',
      winback_after_days: '1',
      winback_every_days: '1',
      winback_max: '2',
      winback_body_1: '{name}، {days} روز شد',
    },
  })
  // Five days in steps of one hour, 120 in all, so that the work bound to daytime gets its turn.
  for (let hour = 0; hour < 24 * 5; hour++) await pass(1)
  const heard = (await pushes()).filter(body => /روز شد|غیرفعاله/.test(body))
  // Five days at one message a day would allow more; `winback_max` stops it at two.
  expect(heard).toHaveLength(2)
  // The class in the pattern accepts a count of one or two days.
  expect(heard[0]).toMatch(/^sara، [۱۲] روز شد$/)
})

test('who lags behind is told each evening, for three weeks after a release', async () => {
  await ask('POST /client/state', {
    as: sara,
    body: { version: '1.0.0', platform: 'android-app', kind: 'android-app', notif: 'on', sdk: 30, vpn: '' },
  })
  await ask('POST /admin/settings', { as: boss, body: { upd_nudge_daily: '1' } })
  const toldOnOneDay = async (): Promise<number> => {
    // The count from before marks where the day begins in the list, so earlier pushes don't weigh
    // in.
    const before = (await pushes()).length
    for (let hour = 0; hour < 24; hour++) await pass(1)
    return (await pushes()).slice(before).filter(body => body.includes('به‌روز کن')).length
  }
  expect(await toldOnOneDay()).toBe(1)
  // Another 21 × 24 = 504 hours on top of the day already counted lead past the three weeks.
  await pass(21 * 24)
  expect(await toldOnOneDay()).toBe(0)
})

test('a service that renews itself: the reminders say so and for how much, and by day that it did', async () => {
  // At 79,000 a month, rich has 121,000 left after the order, enough to renew, while poor has
  // 1,000 and can't.
  const [rich, poor] = [await customer('rich', 200_000), await customer('poor', 80_000)]
  const { id: plan_id } = monthly()
  for (const who of [rich, poor]) {
    await order(who, { plan_id })
    const { id } = (await owned(who))[0]!
    await ask(`POST /services/${id}/autorenew`, { as: who, body: { on: true } })
  }
  // The quiet part of the month is skipped in one go. The last days pass hour by hour, so that the
  // reminders and the renewal each find their moment.
  await pass(27 * 24)
  for (let hour = 0; hour < 4 * 24; hour++) await pass(1)
  // Service names begin with the username and an underscore, which sifts out broadcasts and other
  // pushes.
  const heard = async (who: Newcomer): Promise<string[]> =>
    (await pushes(who)).filter(body => body.includes(`${who.user.username}_`))
  // How many there are goes by the hour at which the service ends: nobody is woken.
  const [renewed, ...before] = (await heard(rich)).reverse()
  expect(renewed).toMatch(/^۷۹٬۰۰۰ تومان از کیف پولت برای rich_\d+ کم شد$/)
  // The hours left differ from one reminder to the next, so just the part after them is compared.
  // The set folds equal endings into one, whatever their number.
  expect(new Set(before.map(body => body.split('ساعتِ دیگر ')[1]))).toEqual(
    new Set(['با ۷۹٬۰۰۰ تومان از کیف پولت تمدید می‌شود']),
  )
  // The last message for poor must say that the service runs out, with no promise of a renewal the
  // wallet can't pay.
  expect((await heard(poor)).at(-1)).toMatch(/تمام می‌شود$/)
})
