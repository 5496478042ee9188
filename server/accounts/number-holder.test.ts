// @vitest-environment node
import { expect, test } from 'vitest'
import { accountOf, addAccount, type Account } from './accounts'
import { holderOf } from './number-holder'
import { Someone } from '../chats/chat.fixture'
import '../chats'
import { seconds } from '../ground/clock'
import { ask, trialServer } from '../ground/trial'
import '../shop'
import './sms-reset'

trialServer()

const DAY = 86_400
/**
 * Counted up before each use, so every case has its own number and accounts from earlier cases
 * can't hold it.
 */
let number = 989_121_000_000

// A row gives what differs for the friend, then for the stranger, and who is believed. In the
// second, the stranger's account is 30 days old but has had the number for 1 day against the
// friend's 5, and phone_since goes before created_at. In the last, both are past the 180 days, so
// that no longer tells them apart and 9 days win against 1.
test.each<[string, Partial<Account>, Partial<Account>, 'friend' | 'stranger']>([
  ['longest', {}, {}, 'friend'],
  [
    'longest, though the other account is older',
    { phone_since: seconds() - 5 * DAY },
    { created_at: seconds() - 30 * DAY, phone_since: seconds() - DAY },
    'friend',
  ],
  ['until they write another one', { phone: '+989120000000' }, {}, 'stranger'],
  ['until staff ban them', { banned: true }, {}, 'stranger'],
  ['until they have been gone for half a year', { last_seen: seconds() - 200 * DAY }, {}, 'stranger'],
  ['also when both are gone', { last_seen: seconds() - 300 * DAY }, { last_seen: seconds() - 200 * DAY }, 'friend'],
])('a number is believed of whoever has held it %s', (_case, friends, strangers, holder) => {
  const phone = `+${++number}`
  const made = (who: string, more: Partial<Account>): Account =>
    addAccount({ username: `${who}_${number}`, display_name: who, phone, salt: '', ...more })
  // The stranger is added first and gets the lower id, which byBelief prefers at equal times. A
  // win for the friend therefore can't come from the order of adding.
  const people = {
    stranger: made('stranger', { created_at: seconds() - DAY, ...strangers }),
    friend: made('friend', { created_at: seconds() - 9 * DAY, ...friends }),
  }
  expect(holderOf(phone)).toBe(people[holder])
})

test("a stranger who writes a friend's number into their profile gets nothing that is the friend's", async () => {
  const [friend, stranger, mother] = (await Promise.all(
    ['friend', 'stranger', 'mother'].map(name => Someone.called(name)),
  )) as [Someone, Someone, Someone]
  const everybody = {
    phone_visibility: 'everybody',
    profile_photo_visibility: 'everybody',
    bio_visibility: 'everybody',
    forward_visibility: 'everybody',
    last_seen_visibility: 'everybody',
  }
  for (const who of [friend, stranger]) {
    await who.ask('PATCH /me', { display_name: who.user.username, bio: '', phone: '0912 765 4321' })
    await who.ask('PATCH /me/privacy', everybody)
    // Puts two seconds between the two claims. At equal times the lower id would decide, and these
    // accounts were made concurrently.
    await ask('POST /_control/clock', { body: { ms: 2000 } })
  }
  await mother.ask('PATCH /me/privacy', { ...everybody, bio_visibility: 'contacts' })
  await mother.ask('PATCH /me', { display_name: 'مادر', bio: 'برای آشناها' })
  // Both accounts have this number's hash. peopleByNumber fills its map in order of belief, so the
  // friend comes last and overwrites the stranger.
  expect(await mother.ask('POST /contacts', { name: 'دوست', phone: '09127654321' })).toMatchObject({
    contact: { user: { id: friend.user.id } },
  })
  expect(await mother.ask('GET /contacts')).toMatchObject({ contacts: [{ user: { id: friend.user.id } }] })
  expect(await mother.ask('GET /pro/gift/find?q=09127654321')).toMatchObject({ users: [{ id: friend.user.id }] })
  const profile = async (viewer: Someone, of: Someone): Promise<object> =>
    (await viewer.ask<{ user: object }>(`GET /users/${of.user.id}`)).user
  // The mother's book matches both numbers, but inBooks also asks holdsNumber, so her bio for
  // contacts reaches only the friend.
  expect(await Promise.all([friend, stranger].map(who => profile(who, mother)))).toMatchObject([
    { bio: 'برای آشناها' },
    { bio: '' },
  ])
  expect(await profile(mother, friend)).toHaveProperty('phone')
  // The stranger shows their number to everybody, so it is not their own setting that hides it
  // here.
  expect(await profile(mother, stranger)).not.toHaveProperty('phone')

  await ask('POST /_control/settings', { body: { otp_enabled: true } })
  await ask('POST /password/forgot', { body: { phone: '09127654321' } })
  const { sms } = (await ask<{ sms: Record<string, string> }>('GET /_control/sms')).body
  // Taken before the reset, to compare afterwards: the code sent to the shared number must change
  // the friend's password alone.
  const before = accountOf(stranger.user.id)!.password
  expect(
    (
      await ask('POST /password/reset', {
        body: { phone: '09127654321', code: sms['+989127654321'], password: 'from the phone' },
      })
    ).status,
  ).toBe(204)
  expect(accountOf(stranger.user.id)!.password).toBe(before)
  expect((await ask('POST /login', { body: { username: 'friend', password: 'from the phone' } })).status).toBe(200)
})
