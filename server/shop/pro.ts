// The paid tier: a larger month's volume for the days of a shutdown, bought for oneself or for somebody else.
import { foldDigits } from '../../src/core/text'
import { accountOf, everybody, onWipe, signedIn, type Account } from '../accounts/accounts'
import { isFoundByPhone } from '../accounts/people'
import { cardOf } from '../accounts/privacy'
import { net } from '../accounts/whereabouts'
import { api, Refusal } from '../ground/api'
import { bodyOf, id, idIn, whole } from '../ground/checks'
import { inIran, now, seconds } from '../ground/clock'
import { mayUpload, onUploaded } from '../ground/files'
import { push } from '../ground/push'
import { tell } from '../ground/realtime'
import { amount, declareSettings, isOn, json, lines } from '../ground/settings'
import { table } from '../ground/state'
import { enter } from './ledger'
import { asShown, buyer, once, purchase } from './purchases'
import { note, toman } from '../staff/log'

declareSettings({
  pro_preview: '0',
  pro_n_expiring: '1',
  pro_n_expired: '1',
  pro_n_gift: '1',
  pro_n_bought: '1',
  pro_n_media: '1',
  pro_abroad_exempt: '1',
  pro_enabled: '0',
  pro_sale_on: '1',
  pro_gift_on: '1',
  pro_media_on: '0',
  quota_free_mb: '500',
  quota_pro_mb: '10240',
  pro_remind_days: '3',
  pro_perks: '',
  pro_plans: '[]',
})

interface Plan {
  days: number
  price: number
  label?: string
  tag?: string
}
interface Period {
  source: 'wallet' | 'gift' | 'admin' | 'revoke'
  days: number
  price: number
  actor?: string
  created_at: number
}
interface Gift {
  to_name: string
  days: number
  price: number
  created_at: number
}
export interface Member {
  until: number
  history: Period[]
  gifts: Gift[]
  month: string
  /** Bytes and number of this month's files. */
  files: number
  sent?: number
  /** The last reminder that was sent about this end. */
  told?: string
  /** Megabytes that staff have set in place of the free and the paid volume; -1 is without end. */
  own_mb?: number | undefined
}

const members = table('pro', (): Record<number, Member> => ({}))
export const memberOf = ({ id: userId }: Pick<Account, 'id'>): Member =>
  (members[userId] ??= { until: 0, history: [], gifts: [], month: '', files: 0 })
onWipe.push(({ id: userId }) => {
  delete members[userId]
})

const DAY = 86_400
const MB = 2 ** 20
export const solar = (at: number, part: Intl.DateTimeFormatOptions): string => inIran(at, 'fa-IR-u-ca-persian', part)
const monthNow = (): string => solar(now(), { year: 'numeric', month: 'numeric' })

/** Days until the solar month is over. */
function resetsIn(): number {
  const month = monthNow()
  let days = 1
  while (solar(now() + days * DAY * 1000, { year: 'numeric', month: 'numeric' }) === month) days++
  return days
}

export const isActive = (member: Member): boolean => member.until > seconds()
/** Whole days until the end; a day that has begun counts. */
export const daysLeft = ({ until }: Member): number => Math.max(0, Math.ceil((until - seconds()) / DAY))
/** What was paid for somebody's days: from their own wallet, or as a gift. */
export const paidFrom = ({ history }: Member, source: 'wallet' | 'gift'): number =>
  history.reduce((sum, period) => (period.source === source ? sum + period.price : sum), 0)
/** Everybody who has it or has had it. */
export const subscribers = (): { person: Account; member: Member }[] =>
  everybody()
    .map(person => ({ person, member: memberOf(person) }))
    .filter(({ member }) => member.history.length)
const plans = (): (Plan & { i: number })[] => json<Plan[]>('pro_plans', []).map((plan, i) => ({ ...plan, i }))
/** Abroad nothing is limited, unless staff treat everybody alike. */
const isExempt = (): boolean => net() === 'abroad' && isOn('pro_abroad_exempt')
const limited = (): boolean => isOn('pro_enabled') && isOn('pro_media_on') && !isExempt()
/** Bytes. No end is null for the client, as JSON writes it. */
export function limitOf(member: Member): number {
  const { own_mb = amount(isActive(member) ? 'quota_pro_mb' : 'quota_free_mb') } = member
  return own_mb < 0 ? Infinity : own_mb * MB
}

export function usedBy(member: Member): number {
  const month = monthNow()
  if (member.month !== month) Object.assign(member, { month, files: 0, sent: 0 })
  return member.files
}

const hadTrial = (me: Account): boolean =>
  memberOf(me).history.some(({ source, price }) => source === 'wallet' && !price)
/** What this person can buy now. */
const plansFor = (me: Account): ReturnType<typeof plans> =>
  isOn('pro_enabled') && isOn('pro_sale_on') && !isExempt() && gains(me)
    ? plans().filter(({ price }) => price || !hadTrial(me))
    : []

function statusOf(me: Account): object {
  const member = memberOf(me)
  const used = usedBy(member)
  const limit = limitOf(member)
  const live = isOn('pro_enabled')
  const exempt = isExempt()
  const { own_mb } = member
  return {
    // Before it begins people may see what it will be.
    on: live || isOn('pro_preview'),
    exempt,
    here: net(),
    pro: { active: isActive(member), days_left: daysLeft(member), until: member.until },
    media: {
      on: limited(),
      used,
      limit,
      left: Math.max(0, limit - used),
      month: solar(now(), { month: 'long' }),
      resets_in: resetsIn(),
      files_used: used,
      calls_used: 0,
      calls_counted: false,
    },
    // This machine can't tell who calls from abroad, so calls take nothing from the volume.
    tiers: {
      media: live && isOn('pro_media_on'),
      calls: false,
      intl: false,
      fixed: { media: own_mb !== undefined },
      free: { media_mb: own_mb ?? amount('quota_free_mb') },
      pro: { media_mb: own_mb ?? amount('quota_pro_mb') },
    },
    sale: live && isOn('pro_sale_on') && !exempt,
    plans: plansFor(me),
    remind_days: amount('pro_remind_days'),
    perks: lines('pro_perks'),
    gift: { on: live && isOn('pro_gift_on'), plans: plans().filter(({ price }) => price) },
    gifts_sent: member.gifts.toReversed(),
    history: member.history.toReversed(),
    balance: me.wallet_balance,
    no_gain: own_mb !== undefined,
  }
}

export function proUntil(person: Account): number {
  return members[person.id]?.until ?? 0
}

/** Adds days to the end, so that none is lost. */
export function lengthen(person: Account, period: Omit<Period, 'created_at'>): void {
  const member = memberOf(person)
  member.until = Math.max(member.until, seconds()) + period.days * DAY
  member.history.push({ ...period, created_at: seconds() })
}

/** Staff may silence each kind. */
const SILENCED: Record<string, string | undefined> = {
  bought: 'pro_n_bought',
  gift_sent: 'pro_n_bought',
  gift: 'pro_n_gift',
  used_80: 'pro_n_media',
  used_100: 'pro_n_media',
  expiring: 'pro_n_expiring',
  expired: 'pro_n_expired',
}

export function notice(to: number, kind: string, title: string, body: string): void {
  if (SILENCED[kind] && !isOn(SILENCED[kind])) return
  tell(to, 'pro:notice', { kind, title, body })
  push(to, { title, body, go: 'pro' })
}

// A file counts when it is sent. One that is too large is refused, a smaller one still goes.
mayUpload.push((owner, bytes) => {
  if (!limited()) return
  const member = memberOf({ id: owner })
  const left = limitOf(member) - usedBy(member)
  if (bytes > left)
    throw new Refusal(
      left > 0
        ? 'این فایل از باقی‌ماندهٔ حجمِ این ماهت بزرگ‌تر است'
        : 'حجمِ این ماهت تمام شده — پیامِ متنی همچنان رایگان است',
      403,
    )
})

onUploaded.push((owner, bytes) => {
  const member = memberOf({ id: owner })
  const before = usedBy(member)
  const limit = limitOf(member)
  member.files += bytes
  member.sent = (member.sent ?? 0) + 1
  const part =
    limited() && [100, 80].find(percent => before * 100 < limit * percent && member.files * 100 >= limit * percent)
  if (part)
    notice(
      owner,
      `used_${part}`,
      part === 100 ? 'حجمِ این ماهت تمام شد' : '۸۰٪ حجمِ این ماهت را مصرف کرده‌ای',
      'پیامِ متنی همیشه رایگان است',
    )
})

api.get('/pro/status', c => c.json(statusOf(signedIn(c).me)))

const wish = { plan: whole(), days: whole(1), price: whole(), ...purchase }

/** The plan as its buyer saw it; a changed one is told with the new state, and costs nothing. */
function planFor(
  me: Account,
  { plan, days, price, expect }: { plan: number; days: number; price: number; expect?: number | undefined },
  from: readonly (Plan & { i: number })[],
): Plan {
  const sold = from.find(({ i }) => i === plan)
  if (!isOn('pro_enabled') || sold?.days !== days || sold.price !== price)
    throw new Refusal('پلن‌ها عوض شده‌اند — دوباره انتخاب کن', 409, { status: statusOf(me) })
  asShown(sold.price, expect)
  return sold
}

api.post('/pro/buy', async c => {
  const me = buyer(c)
  const given = await bodyOf(c, wish)
  const landed = await once(me, given.order_key, () => {
    if (!gains(me))
      throw new Refusal(
        'سقفِ حسابت را پشتیبانی تعیین کرده — پرو چیزی را برایت عوض نمی‌کند. سؤالی داری؟ از پشتیبانی بپرس.',
        409,
      )
    if (!given.price && hadTrial(me)) throw new Refusal('دورهٔ رایگان را قبلاً گرفته‌ای', 409)
    const { days, price } = planFor(me, given, plansFor(me))
    enter(me, 'purchase', -price, `اشتراک پرو · ${days.toLocaleString('fa')} روز`)
    lengthen(me, { source: 'wallet', days, price })
    notice(me.id, 'bought', 'اشتراک پرو فعال شد', '')
    note(c, 'pro.buy', { user: me, target: days, text: `${days.toLocaleString('fa')} روز پرو خرید، ${toman(price)}` })
    return {}
  })
  return c.json({ ...landed, status: statusOf(me) })
})

/** Days wouldn't raise a volume that staff have set by hand. */
const gains = (person: Account): boolean => memberOf(person).own_mb === undefined
const mayGet = (person: Account | undefined, me: Account): person is Account =>
  !!person && !person.closed && person.id !== me.id && gains(person) && isOn('pro_enabled') && isOn('pro_gift_on')

api.get('/pro/peer/:id', c => {
  const { me } = signedIn(c)
  const person = accountOf(idIn(c))
  if (!person) throw new Refusal('یافت نشد', 404)
  return c.json({
    on: isOn('pro_enabled') || isOn('pro_preview'),
    pro: isActive(memberOf(person)),
    gift: mayGet(person, me),
    user: cardOf(me.id, person),
  })
})

api.get('/pro/gift/find', c => {
  const { me } = signedIn(c)
  const sought = (c.req.query('q') ?? '').trim().replace(/^@/, '').toLowerCase()
  if (!sought) return c.json({ users: [] })
  const found = everybody().filter(
    person =>
      person.id !== me.id &&
      (person.username.toLowerCase() === sought ||
        String(person.public_id) === foldDigits(sought) ||
        isFoundByPhone(me.id, person, sought)),
  )
  return c.json({
    users: found
      .slice(0, 5)
      .map(person => ({ ...cardOf(me.id, person), pro: isActive(memberOf(person)), ok: mayGet(person, me) })),
  })
})

api.post('/pro/gift', async c => {
  const me = buyer(c)
  const { to, ...given } = await bodyOf(c, { to: id, ...wish })
  const person = accountOf(to)
  const landed = await once(me, given.order_key, () => {
    if (!mayGet(person, me)) throw new Refusal('به این حساب نمی‌شود پرو هدیه داد', 403)
    const { days, price } = planFor(
      me,
      given,
      plans().filter(plan => plan.price),
    )
    enter(me, 'purchase', -price, `هدیهٔ پرو · ${person.display_name}`)
    lengthen(person, { source: 'gift', days, price, actor: me.display_name })
    memberOf(me).gifts.push({ to_name: person.display_name, days, price, created_at: seconds() })
    notice(
      person.id,
      'gift',
      `${me.display_name} برایت پرو خرید 🎁`,
      `${days.toLocaleString('fa')} روز به اشتراکت اضافه شد`,
    )
    notice(me.id, 'gift_sent', 'هدیهٔ پرو ثبت شد', '')
    note(c, 'pro.grant', {
      user: me,
      target: person.username,
      text: `به ${person.display_name} ${days.toLocaleString('fa')} روز پرو هدیه داد، ${toman(price)}`,
    })
    return {}
  })
  return c.json({ ...landed, status: statusOf(me) })
})
