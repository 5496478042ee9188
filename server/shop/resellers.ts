// Resellers: how one becomes one, what they see of their business, and many configurations at once.
import { accountOf, admin, everybody, onClose, signedIn, type Account } from '../accounts/accounts'
import { api, control, done, Refusal, type Asked } from '../ground/api'
import { bodyOf, flag, id, idIn, maybe, oneOf, text, whole } from '../ground/checks'
import { seconds } from '../ground/clock'
import { push } from '../ground/push'
import { table } from '../ground/state'
import { entriesOf, enter } from './ledger'
import { alertStaff } from '../staff/alerts'
import { countsFor } from '../staff/needs'
import { goodsFor } from './orders'
import { checkRoom, panelReady } from './panel'
import { plansFor } from './plans'
import { isReseller, KINDS, shareOf } from './pricing'
import { asShown, buyer, once, purchase } from './purchases'
import { codeOf } from './rewards'
import { recordSale } from './sales'
import { addService, checkNew, connects, servicesOf } from './services'
import { note, toman } from '../staff/log'
import { setRole } from '../staff/people'

interface Application {
  status: 'pending' | 'approved' | 'rejected'
  note: string
  at: number
}
const applications = table('reseller_requests', (): Record<number, Application> => ({}))
// Nobody could decide on it any more, and it would wait for staff for ever.
onClose.push(({ id: userId }) => {
  delete applications[userId]
})

api.get('/reseller/request', c => {
  const { me } = signedIn(c)
  const request = applications[me.id]
  return c.json({ is_reseller: isReseller(me), ...(request && { request: { status: request.status } }) })
})

/** Answers whether it is a new one. */
export function apply(me: Account, words: string): boolean {
  if (applications[me.id]?.status === 'pending') return false
  applications[me.id] = { status: 'pending', note: words, at: seconds() }
  return true
}

api.post('/reseller/request', async c => {
  const { me } = signedIn(c)
  const { note: words = '' } = await bodyOf(c, { note: maybe(text(1000)) })
  if (isReseller(me)) throw new Refusal('تو همین حالا نماینده‌ای', 409)
  if (apply(me, words.trim())) {
    note(c, 'reseller.request', { user: me, text: 'درخواستِ نمایندگی داد' })
    alertStaff('درخواست نمایندگی', words.trim().slice(0, 120), me.id)
  }
  return done(c)
})

/** Decides on a request. Repeated after a lost answer it finds its own decision, which is no fault. */
function decide(c: Asked, userId: number, approve: boolean): void {
  const person = accountOf(userId)
  const request = applications[userId]
  if (!person || person.closed || !request) throw new Refusal('یافت نشد', 404)
  const decided = isReseller(person) ? 'approved' : request.status
  if (decided === (approve ? 'approved' : 'rejected')) return
  if (decided !== 'pending') throw new Refusal('این درخواست قبلاً بررسی شده', 409)
  request.status = approve ? 'approved' : 'rejected'
  if (approve) setRole(c, person, 'reseller')
  push(userId, {
    title: 'درخواست نمایندگی',
    body: approve ? 'درخواستت تأیید شد 🎉' : 'درخواستت تأیید نشد',
    go: 'home',
  })
  note(c, 'reseller.review', {
    user: person,
    target: person.username,
    text: approve ? 'درخواستِ نمایندگی‌اش تأیید شد' : 'درخواستِ نمایندگی‌اش رد شد',
  })
}

const waiting = (): [id: number, request: Application][] =>
  Object.entries(applications).flatMap(([id, request]) =>
    request.status === 'pending' && accountOf(Number(id))?.role === 'user' ? [[Number(id), request]] : [],
  )
countsFor('resellers', () => waiting().length)

api.get('/admin/reseller-requests', c => {
  admin(c)
  return c.json({
    requests: waiting()
      .sort(([, one], [, other]) => one.at - other.at)
      .map(([id, { note: words, at }]) => {
        const { username, display_name } = accountOf(id)!
        return { id, user_id: id, username, display_name, note: words, created_at: at }
      }),
  })
})

api.post('/admin/reseller-requests/:id/review', async c => {
  admin(c)
  decide(c, idIn(c), (await bodyOf(c, { approve: flag })).approve)
  return done(c)
})

/** Plays the staff's decision. */
control.post('/reseller', async c => {
  const { user_id, approve } = await bodyOf(c, { user_id: id, approve: flag })
  decide(c, user_id, approve)
  return done(c)
})

function reseller(me: Account): Account {
  if (!isReseller(me)) throw new Refusal('این بخش فقط برای نماینده‌هاست', 403)
  return me
}

export function resellersUnder(me: Account): Account[] {
  return everybody().filter(
    account =>
      isReseller(account) &&
      account !== me &&
      (account.parent_id ? account.parent_id === me.id : account.referral === codeOf(me)),
  )
}

api.get('/reseller/summary', c => {
  const me = reseller(signedIn(c).me)
  const own = servicesOf(me)
  const below = resellersUnder(me)
  return c.json({
    balance: me.wallet_balance,
    discount_pct: shareOf(me),
    customers: own.length,
    active: own.filter(connects).length,
    total_spent: entriesOf(me).reduce((sum, { kind, amount: toman }) => sum - (kind === 'purchase' ? toman : 0), 0),
    sub_resellers: below.map(({ display_name, username }) => ({ display_name, username })),
    network_customers: own.length + below.reduce((sum, other) => sum + servicesOf(other).length, 0),
  })
})

api.post('/reseller/bulk', async c => {
  const me = reseller(buyer(c))
  const {
    count,
    gb,
    days,
    service_type,
    custom_name = '',
    order_key,
    expect,
  } = await bodyOf(c, {
    count: whole(1, 50),
    gb: whole(0, 10_000),
    days: whole(1, 3650),
    service_type: oneOf(...KINDS),
    custom_name: maybe(text(30)),
    ...purchase,
  })
  return c.json(
    await once(
      me,
      order_key,
      () => {
        const plan = plansFor(me).find(one => one.service_type === service_type && one.gb === gb && one.days === days)
        const { title, price, ...size } = goodsFor(me, plan ? { plan_id: plan.id } : { service_type, gb, days })
        asShown(price * count, expect)
        if (me.wallet_balance < price * count)
          throw new Refusal('موجودی کیف پول کافی نیست', 402, { need: price * count - me.wallet_balance })
        // A later batch counts on.
        const before = servicesOf(me).filter(({ note }) => note.startsWith(`${custom_name}_`)).length
        const nameOf = (place: number): string => custom_name && `${custom_name}_${before + place + 1}`
        checkNew(nameOf(0))
        let made = 0
        for (; made < count; made++) {
          // Those that still fit are made, and only they are paid.
          try {
            checkRoom()
          } catch {
            break
          }
          const service = addService(
            me,
            { service_type: size.service_type, gb: size.gb, days: size.days, price },
            { note: nameOf(made) },
          )
          recordSale({ user_id: me.id, service_id: service.id, how: 'new', title, plan_id: plan?.id, price })
        }
        const total = price * made
        enter(me, 'purchase', -total, `${title} × ${made.toLocaleString('fa')}`)
        note(c, 'vpn.bulk', {
          user: me,
          target: made,
          text: `${made.toLocaleString('fa')} سرویسِ «${title}» خرید، ${toman(total)}`,
        })
        return { count: made, failed: count - made, total }
      },
      panelReady,
    ),
  )
})
