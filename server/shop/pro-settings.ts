// What staff set for the paid tier, and who has it.
import { normSearch } from '../../src/core/text'
import { admin, everybody, type Account } from '../accounts/accounts'
import { api } from '../ground/api'
import { bodyOf, oneOf } from '../ground/checks'
import { now, seconds } from '../ground/clock'
import { declareSettings, setting } from '../ground/settings'
import { note } from '../staff/log'
import { shopState } from '../staff/overview'
import { isJson, isNumber, isSwitch, isText, staffSettings, type SettingCheck } from '../staff/settings'
import { daysLeft, isActive, limitOf, memberOf, paidFrom, solar, subscribers, usedBy, type Member } from './pro'
import { endsSoon } from './pro-reminders'

declareSettings({
  pro_calls_on: '0',
  call_rate_voice: '1',
  call_rate_video: '12',
  net_gateway_ips: '',
  turn_gateway: '',
  intl_video_kbps: '',
})
const SWITCHES = [
  'pro_enabled',
  'pro_preview',
  'pro_media_on',
  'pro_calls_on',
  'pro_sale_on',
  'pro_abroad_exempt',
  'pro_gift_on',
  'pro_n_expiring',
  'pro_n_expired',
  'pro_n_gift',
  'pro_n_bought',
  'pro_n_media',
]
const isPlans: SettingCheck = text => {
  const wrong = isJson(3000)(text)
  if (wrong) return wrong
  const plans = JSON.parse(text) as { days?: unknown; price?: unknown }[]
  const fits =
    Array.isArray(plans) &&
    plans.length <= 6 &&
    plans.every(
      ({ days, price }) =>
        Number.isSafeInteger(days) && Number(days) > 0 && Number.isSafeInteger(price) && Number(price) >= 0,
    )
  return !fits && 'هر پلن مدت و قیمت لازم دارد'
}
staffSettings({
  ...Object.fromEntries(SWITCHES.map(key => [key, isSwitch])),
  quota_free_mb: isNumber(0, 100_000_000),
  quota_pro_mb: isNumber(0, 100_000_000),
  call_rate_voice: isNumber(0.05, 100),
  call_rate_video: isNumber(0.05, 100),
  pro_remind_days: isNumber(0, 60),
  pro_plans: isPlans,
  pro_perks: isText(2000),
  net_gateway_ips: isText(300),
  turn_gateway: isText(120),
  intl_video_kbps: text => !!text && text !== '0' && isNumber(50, 4000)(text),
})

const DAY = 86_400
const MONTH = 30 * DAY
const TABS = {
  active: isActive,
  expiring: endsSoon,
  ended: (member: Member) => !isActive(member),
  all: () => true,
}
const counts = (): Record<keyof typeof TABS, number> =>
  Object.fromEntries(
    Object.entries(TABS).map(([tab, fits]) => [tab, subscribers().filter(({ member }) => fits(member)).length]),
  ) as Record<keyof typeof TABS, number>

const KEYS = [
  ...SWITCHES,
  'quota_free_mb',
  'quota_pro_mb',
  'call_rate_voice',
  'call_rate_video',
  'pro_remind_days',
  'pro_plans',
  'pro_perks',
  'net_gateway_ips',
]

api.get('/admin/pro', c => {
  admin(c)
  const all = subscribers()
  const paid = all.flatMap(({ member }) => member.history).filter(({ price }) => price)
  const since = seconds() - MONTH
  const { active, expiring, ended } = counts()
  const sum = (periods: typeof paid): number => periods.reduce((total, { price }) => total + price, 0)
  return c.json({
    settings: Object.fromEntries(KEYS.map(key => [key, setting(key)])),
    month: solar(now(), { month: 'long' }),
    geo_loaded: true,
    stats: {
      pro_active: active,
      pro_expiring: expiring,
      pro_revenue_30d: sum(paid.filter(({ created_at }) => created_at > since)),
      pro_revenue_all: sum(paid),
      subs: { active, expiring, ended },
      call_bytes: 0,
      media_bytes: everybody().reduce((total, person) => total + usedBy(memberOf(person)), 0),
      media_over_free: everybody()
        .map(memberOf)
        .filter(member => !isActive(member) && usedBy(member) >= limitOf(member)).length,
      gifts_30d: all
        .flatMap(({ member }) => member.history)
        .filter(({ source, created_at }) => source === 'gift' && created_at > since).length,
    },
  })
})
api.get('/admin/call-settings', c => {
  admin(c)
  return c.json({
    turn_gateway: setting('turn_gateway'),
    intl_video_kbps: setting('intl_video_kbps'),
    defaults: { intl_video_kbps: 400 },
    turn_ready: true,
  })
})
api.post('/admin/pro/reset-usage', async c => {
  admin(c)
  const { what } = await bodyOf(c, { what: oneOf('media', 'calls') })
  const used =
    what === 'media'
      ? everybody()
          .map(memberOf)
          .filter(member => usedBy(member))
      : []
  for (const member of used) Object.assign(member, { files: 0, sent: 0 })
  note(c, 'pro.reset_usage', { target: what })
  return c.json({ rows: used.length })
})

const MOST_LISTED = 300
const MOST_RECENT = 20
const names = ({ id, username, display_name }: Account): object => ({ id, username, display_name })

function listed({ person, member }: ReturnType<typeof subscribers>[number]): object {
  const { until, history } = member
  const last = history.at(-1)!
  return {
    ...names(person),
    pro_until: last.source === 'revoke' ? 0 : until,
    days_left: daysLeft(member),
    periods: history.filter(({ source }) => source !== 'revoke').length,
    paid: paidFrom(member, 'wallet'),
    gift_paid: paidFrom(member, 'gift'),
    gift_from: history.findLast(({ source }) => source === 'gift')?.actor,
    last_source: last.source,
    last_at: last.created_at,
  }
}

api.get('/admin/pro/subscribers', c => {
  admin(c)
  const tab = c.req.query('f') ?? 'active'
  const fits = Object.hasOwn(TABS, tab) ? TABS[tab as keyof typeof TABS] : isActive
  const sought = normSearch((c.req.query('q') ?? '').trim().replace(/^@/, ''))
  const all = subscribers()
  const found = all.filter(
    ({ person, member }) => fits(member) && normSearch(`${person.display_name} ${person.username}`).includes(sought),
  )
  const recent = all
    .flatMap(({ person, member }) => member.history.map(period => ({ ...names(person), ...period })))
    .sort((one, other) => other.created_at - one.created_at)
  return c.json({
    counts: counts(),
    users: found
      .sort((one, other) => other.member.until - one.member.until)
      .slice(0, MOST_LISTED)
      .map(listed),
    recent: recent.slice(0, MOST_RECENT),
    remind_days: Number(setting('pro_remind_days')),
  })
})

shopState.pro_active = () => subscribers().filter(({ member }) => isActive(member)).length
