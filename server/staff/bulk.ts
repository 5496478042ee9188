// One deed for many people. Each of them gets it once, however often the request comes.
import { accountOf, admin, type Account } from '../accounts/accounts'
import { api, Refusal, type Asked } from '../ground/api'
import { bodyOf, id, listOf, maybe, oneOf, text, whole } from '../ground/checks'
import { seconds } from '../ground/clock'
import { allEntries } from '../shop/ledger'
import { once } from '../shop/purchases'
import { adjust, close, setBanned, setRole, sum, write } from './people'

/**
 * Carries out one action on a list of people and counts how it ended for each. The route checks
 * the input, then runs the loop inside `once`, under the action and the request key, and picks the
 * handler from a table by the action's name. For sums of money it first looks in the ledger for
 * the same sum given lately. The request's content is kept with the result, which tells a plain
 * repeat from a key used again for something else.
 */
interface Given {
  amount: number
  why: string
  words: string
}
type Outcome = 'done' | 'skipped' | 'already'
type Deed = (c: Asked, me: Account, person: Account, given: Given) => Outcome

const isStaff = (me: Account, { id, role }: Account): boolean => id === me.id || role === 'admin'

const role =
  (role: 'reseller' | 'user'): Deed =>
  (c, _, person) => {
    // Making somebody a reseller or a plain user would take the admin role from them, so admins
    // are passed over.
    if (person.role === 'admin') return 'skipped'
    if (person.role === role) return 'already'
    setRole(c, person, role)
    return 'done'
  }

/**
 * `satisfies` checks the shape of each handler yet keeps the exact keys, so looking one up by the
 * action stays typed.
 */
const DEEDS = {
  message: (c, me, person, { words }) => {
    if (person === me) return 'skipped'
    write(c, me, person, words)
    return 'done'
  },
  wallet: (c, _, person, { amount, why }) => {
    // A negative sum may empty a wallet but not overdraw it: from 5,000, taking 5,000 goes through
    // and taking 6,000 is skipped.
    if (person.wallet_balance + amount < 0) return 'skipped'
    adjust(c, person, amount, why)
    return 'done'
  },
  reseller: role('reseller'),
  unreseller: role('user'),
  ban: (c, me, person) => {
    if (isStaff(me, person)) return 'skipped'
    if (person.banned) return 'already'
    setBanned(c, person, true)
    return 'done'
  },
  unban: (c, _, person) => {
    if (!person.banned) return 'already'
    setBanned(c, person, false)
    return 'done'
  },
  delete: (c, me, person) => {
    if (isStaff(me, person)) return 'skipped'
    close(c, person)
    return 'done'
  },
} satisfies Record<string, Deed>

const MOST_PEOPLE = 10_000
const HOUR = 3600

/** How many of them have had the same sum within the hour: two of the staff may make up for one outage. */
function hadIt(ids: readonly number[], amount: number): number {
  const had = allEntries().filter(
    entry => entry.kind === 'adjust' && entry.amount === amount && entry.created_at > seconds() - HOUR,
  )
  // People are counted, not entries: whoever got the sum twice within the hour, or stands twice in
  // `ids`, counts once.
  const people = new Set(had.map(({ user_id }) => user_id))
  return new Set(ids.filter(one => people.has(one))).size
}

api.post('/admin/users/bulk', async c => {
  const me = admin(c)
  const {
    action,
    ids,
    key,
    amount = 0,
    note: why = '',
    text: words = '',
    from,
  } = await bodyOf(c, {
    action: oneOf('message', 'wallet', 'reseller', 'unreseller', 'unban', 'ban', 'delete'),
    ids: listOf(id, MOST_PEOPLE),
    key: text(100, 8),
    amount: maybe(sum),
    note: maybe(text(120)),
    text: maybe(text(2000)),
    from: maybe(whole()),
  })
  const given: Given = { amount, why: why.trim(), words: words.trim() }
  if (action === 'wallet' && !amount) throw new Refusal('مبلغ را بنویس')
  if (action === 'message' && !given.words) throw new Refusal('متن را بنویس')

  // The order of the ids is part of this, so the same people in another order count as another
  // deed. `from` is not, so a repeat may carry another number.
  const asked = JSON.stringify([ids, given])
  const {
    duplicate,
    asked: first,
    ...counts
  } = await once(me, `${action}:${key}`, () => {
    // Without `from` the check is off. With `from` 3, three earlier receivers pass, while a fourth
    // ends in a 409 that carries the new number in `now`, before anybody is touched.
    const had = action === 'wallet' && from !== undefined ? hadIt(ids, amount) : 0
    // Staff know of `from` people.
    if (had > (from ?? 0)) throw new Refusal('همین مبلغ تازه برای بعضی از آن‌ها ثبت شده', 409, { now: had })
    const counts: Record<Outcome, number> = { done: 0, skipped: 0, already: 0 }
    // An id given twice is served once. Handlers answer without waiting, so no other request gets
    // in between two people.
    for (const one of new Set(ids)) {
      const person = accountOf(one)
      // Unknown and closed accounts count as skipped and don't stop the rest.
      counts[person && !person.closed ? DEEDS[action](c, me, person, given) : 'skipped']++
    }
    return { ...counts, asked }
  })
  // The same request key with another deed: the first one has landed though its answer got lost, and people would be reached twice.
  if (duplicate && first !== asked) throw new Refusal('بارِ قبل انجام شده بود — این صفحه را ببند و نتیجه را ببین', 409)
  return c.json({ ...counts, duplicate })
})
