// @vitest-environment node
import { expect, test } from 'vitest'
import type { AdminUserEntry } from '../../src/admin/types'
import { accountOf } from '../accounts/accounts'
import { ask, newcomer, trialServer, type Newcomer } from '../ground/trial'
import '../shop'
import '.'
import { deeds, keep, note } from './log'

trialServer()

/**
 * An entry has by when staff acted on somebody and sys when no person did. The value of next is
 * handed back as before to get the following page, and 0 means there is none.
 */
interface Log {
  items: { text: string; by?: object; sys?: true; device?: string; user?: { username: string } }[]
  next: number
  keep_days: number
}
/**
 * The account is made like any other and then raised to admin directly, so its sign-up stands in
 * the log too.
 */
const staff = async (username: string): Promise<Newcomer> => {
  const one = await newcomer(username)
  accountOf(one.user.id)!.role = 'admin'
  return one
}
const DAY = 86_400

test('what somebody does stands in their log and in everybody’s, by kind, words and pages', async () => {
  const [boss, sara] = [await staff('boss'), await newcomer('sara')]
  const read = async (path: string): Promise<Log> => (await ask<Log>(`GET /admin${path}`, { as: boss })).body
  // Nobody is signed in here, yet the failed attempt must land in the log of the account it named.
  await ask('POST /login', {
    body: { username: 'sara', password: 'wrong' },
    headers: { 'User-Agent': 'Mozilla/5.0 (Windows NT 10.0) Firefox/125.0' },
  })
  await ask('POST /wallet/topup', { as: sara, body: { amount: 165_000, method: 'card' } })
  // No request is passed, which marks the deed as the system's own.
  note(undefined, 'wallet.topup_auto', { user: accountOf(sara.user.id)!, text: 'کیف پولش شارژ شد' })
  await ask(`POST /admin/users/${sara.user.id}/logout-all`, { as: boss })

  // The newest comes first, so the names run backwards through the steps above.
  const [out, filled, asked, failed, registered] = (await read(`/users/${sara.user.id}/activity`)).items
  expect(out).toMatchObject({ by: { username: 'boss' } })
  expect(filled).toMatchObject({ sys: true })
  expect(asked!.text).toContain('۱۶۵٬۰۰۰')
  expect(failed).toMatchObject({ device: 'Firefox · ویندوز' })
  // Nobody was signed in, but a person tried it, so it must not pass for the system's doing.
  expect(failed).not.toHaveProperty('sys')
  expect(registered).toMatchObject({ text: 'حساب ساخت' })

  const texts = async (query: string): Promise<string[]> =>
    (await read(`/activity?${query}`)).items.map(({ user, text }) => `${user!.username}: ${text}`)
  expect(await texts('kind=auth')).toEqual(['sara: با رمزِ اشتباه خواست وارد شود', 'sara: حساب ساخت', 'boss: حساب ساخت'])
  // The sum is logged in Persian digits with separators, and plain digits still find it. The other
  // money entry names no sum.
  expect(await texts('q=165000')).toHaveLength(1)
  expect(await texts('q=SARA&kind=money')).toHaveLength(2)

  // The second page starts where the first ended. Together they must equal the whole log, with no
  // entry lost or doubled at the seam.
  const first = await read('/activity?limit=4')
  const rest = await read(`/activity?limit=4&before=${first.next}`)
  expect([...first.items, ...rest.items]).toEqual((await read('/activity')).items)
  expect(rest.next).toBe(0)
  const whole = await ask<string>('GET /admin/activity.txt?kind=money', { as: boss })
  // Two money entries give two lines, so the text has neither a heading nor a line break at its
  // end.
  expect(whole.body.split('\n')).toHaveLength(2)
})

test('a shorter time forgets what is older, but not that staff did something', async () => {
  const boss = await staff('keeper')
  const { id } = (await newcomer('old_hand')).user
  // 40 days ago lies between the two limits tried below: inside 60 days, outside 30.
  const at = Math.floor(Date.now() / 1000) - 40 * DAY
  // Written with keep, which takes the time as given. Here the person acted for themselves; in the
  // next entry staff did.
  keep({ at, user_id: id, actor: id, action: 'auth.login', target: '', text: 'وارد شد', cat: 'auth' })
  keep({ at, user_id: id, actor: boss.user.id, action: 'admin.dm', target: '', text: 'پیام گرفت', cat: 'admin' })
  // Both entries share this exact second, which tells them apart from everything logged during the
  // test.
  const old = (): string[] => [...deeds.list.values()].filter(deed => deed.at === at).map(({ action }) => action)
  // The longer limit goes first, to show that setting one does not in itself remove anything.
  await ask('POST /admin/activity/settings', { as: boss, body: { keep_days: 60 } })
  expect(old()).toHaveLength(2)
  await ask('POST /admin/activity/settings', { as: boss, body: { keep_days: 30 } })
  expect(old()).toEqual(['admin.dm'])
  const { body } = await ask<Log>(`GET /admin/users/${id}/activity`, { as: boss })
  // The deed of staff is still stored, but the person's own log no longer lists it.
  expect([body.keep_days, body.items.map(({ text }) => text)]).toEqual([30, ['حساب ساخت']])
})

test('people are found by their name, phone as they type it, or number', async () => {
  const boss = await staff('finder')
  const { user } = await newcomer('hidden_one')
  accountOf(user.id)!.phone = '+989351112233'
  // The words must be encoded: a bare # would cut the address short, and a + would be read as a
  // space.
  const found = async (words: string): Promise<string[]> =>
    (
      await ask<{ users: AdminUserEntry[] }>(`GET /admin/users?q=${encodeURIComponent(words)}`, { as: boss })
    ).body.users.map(({ username }) => username)
  // Part of a name in capitals, the name with @, the phone in local form with Persian digits and
  // in international form, then both numbers of the account. Grouping is off because a separator
  // would break up the number.
  for (const words of [
    'HIDDEN',
    '@hidden_one',
    '۰۹۳۵۱۱۱',
    '+98935',
    `#${user.id}`,
    `#${user.public_id.toLocaleString('fa', { useGrouping: false })}`,
  ])
    expect([words, await found(words)]).toEqual([words, ['hidden_one']])
  // Local phone numbers begin with 0, but that digit alone must not bring up everybody who has a
  // phone.
  expect(await found('0')).toEqual([])
})
