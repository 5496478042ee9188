// A person's paid tier and month's volume, as staff see and change them.
import { accountOf, admin, type Account } from '../accounts/accounts'
import { api, control, done, Refusal } from '../ground/api'
import { bodyOf, id, maybe, oneOf, telling, text, whole } from '../ground/checks'
import { now, seconds } from '../ground/clock'
import { isOn } from '../ground/settings'
import { note } from '../staff/log'
import { personIn } from '../staff/people'
import { isActive, lengthen, limitOf, memberOf, notice, paidFrom, solar, usedBy } from './pro'
import { once } from './purchases'

/** As the person's file shows it. */
export function limitsOf(person: Account): object {
  const member = memberOf(person)
  const used = usedBy(member)
  const { until, history, gifts, own_mb } = member
  // `until` is left out for somebody without one, while a missing cap of their own becomes null,
  // since JSON would drop undefined. The same `used` fills both fields for usage.
  return {
    on: isOn('pro_enabled'),
    pro: { active: isActive(member), ...(until && { until }) },
    enforced: { media: isOn('pro_enabled') && isOn('pro_media_on') },
    media: {
      used,
      limit: limitOf(member),
      month: solar(now(), { month: 'long' }),
      files_used: used,
      files: member.sent ?? 0,
      calls_used: 0,
      calls_counted: false,
      override: own_mb ?? null,
    },
    // This machine can't tell which calls cross the border.
    calls: { bytes: 0, secs_today: 0 },
    history: history.toReversed(),
    paid: paidFrom(member, 'wallet'),
    gift_paid: paidFrom(member, 'gift'),
    gifts_given: { n: gifts.length, paid: gifts.reduce((sum, { price }) => sum + price, 0) },
  }
}

/** Without a word to anybody while the paid tier is switched off. */
function tellOf(person: Account, kind: string, title: string, body: string): { silent: boolean } {
  const silent = !isOn('pro_enabled')
  if (!silent) notice(person.id, kind, title, body)
  return { silent }
}

function grant(person: Account, days: number, actor: string): { silent: boolean } {
  // Price 0 and the source 'admin' set the gift apart from days that were paid for. The staff
  // route and the control route both come through here.
  lengthen(person, { source: 'admin', days, price: 0, actor })
  return tellOf(person, 'gift', 'هدیهٔ پشتیبانی: اشتراکِ پرو 🎁', `${days.toLocaleString('fa')} روز به اشتراکت اضافه شد`)
}

const CHANGED = 'مدیرِ دیگری یا خودِ کاربر همین حالا این را عوض کرد — برگرد و مقدارِ تازه را ببین'

api.post('/admin/users/:id/pro', async c => {
  const me = admin(c)
  const person = personIn(c)
  // Days and key may be missing because 'revoke' needs neither. Missing days become 0, which a
  // grant refuses below.
  const {
    action,
    days = 0,
    key,
    from,
  } = await bodyOf(c, {
    from: maybe(whole()),
    action: oneOf('grant', 'revoke'),
    days: maybe(whole(1, 3650)),
    key: maybe(text(100, 8)),
  })
  if (action === 'grant') {
    if (!days || !key) throw new Refusal('تعداد روز را بین ۱ تا ۳۶۵۰ وارد کن')
    return c.json(
      await once(me, key, () => {
        // Checked inside `once`: the first grant moves `until`, so a check outside would refuse
        // the same request sent again, whose `from` is the old value. The refusal carries the
        // current figures for staff to look at.
        if (from !== undefined && from !== memberOf(person).until)
          throw new Refusal(CHANGED, 409, { now: limitsOf(person) })
        note(c, 'pro.grant', { user: person, target: days, text: `${days.toLocaleString('fa')} روز پرو هدیه گرفت` })
        return grant(person, days, me.display_name)
      }),
    )
  }
  const member = memberOf(person)
  // Revoking needs no key: once the tier has ended, a second request stops here and adds nothing
  // to history or log.
  if (!isActive(member)) return c.json({ silent: true })
  // Days that were bought since staff looked.
  if (from !== undefined && from !== member.until) throw new Refusal(CHANGED, 409, { now: limitsOf(person) })
  // Set to now and not removed, so the person's file still shows when the tier ended.
  member.until = seconds()
  member.history.push({ source: 'revoke', days: 0, price: 0, actor: me.display_name, created_at: seconds() })
  note(c, 'pro.revoke', { user: person, target: person.username, text: 'اشتراکِ پروِ او لغو شد' })
  return c.json(tellOf(person, 'revoke', 'اشتراکِ پروِ تو لغو شد', 'اگر سؤالی داری به پشتیبانی پیام بده'))
})

/**
 * A missing value means the default cap, a negative one no limit, and 0 is a real cap of nothing.
 */
const megabytes = maybe(telling('سقف حداکثر ۱۰۰ میلیون مگابایت است', whole(-1, 100_000_000)))

api.post('/admin/users/:id/limits', async c => {
  admin(c)
  const person = personIn(c)
  const member = memberOf(person)
  const { quota_mb, from } = await bodyOf(c, {
    quota_mb: megabytes,
    // The wrapper keeps two cases apart: no `from` at all, which skips the check below, and a
    // `from` that was sent, even if megabytes makes undefined of it.
    from: value => (value === undefined ? undefined : { mb: megabytes(value) }),
  })
  // Refused only if the cap has changed since staff looked and isn't what they want anyway. Having
  // seen 500 while it is 800 by now, a request for 800 passes and one for 1000 doesn't.
  if (from && from.mb !== member.own_mb && quota_mb !== member.own_mb)
    throw new Refusal(CHANGED, 409, { now: limitsOf(person) })
  member.own_mb = quota_mb
  // `??` keeps a cap of 0 as the target and leaves it empty only for a return to the default.
  note(c, 'pro.limits', {
    user: person,
    target: quota_mb ?? '',
    text:
      quota_mb === undefined
        ? 'سقفِ حجمش به پیش‌فرض برگشت'
        : quota_mb < 0
          ? 'حجمش نامحدود شد'
          : `سقفِ حجمش ${quota_mb.toLocaleString('fa')} مگابایت شد`,
  })
  return done(c)
})

api.post('/admin/users/:id/usage-reset', async c => {
  admin(c)
  const person = personIn(c)
  const { what } = await bodyOf(c, { what: oneOf('media', 'calls', 'all') })
  // For 'calls' there is no figure to clear, as limitsOf reports calls as fixed zeros, so only the
  // log entry is made.
  if (what !== 'calls') Object.assign(memberOf(person), { files: 0, sent: 0 })
  note(c, 'pro.reset_user_usage', { user: person, target: what, text: 'مصرفِ این ماهش صفر شد' })
  return done(c)
})

/** Plays support, which grants days. */
control.post('/pro', async c => {
  const { user_id, days } = await bodyOf(c, { user_id: id, days: whole(1, 3650) })
  const person = accountOf(user_id)
  if (!person) throw new Refusal('یافت نشد', 404)
  // There is no key here, so each call adds the days again. The actor stays empty because no admin
  // is signed in.
  grant(person, days, '')
  return done(c)
})
