// What staff see of a VPN service, and what they do with it.
import { accountOf, admin, type Account } from '../accounts/accounts'
import { api, done, Refusal, type Asked } from '../ground/api'
import { bodyOf, fields, flag, idIn, maybe, telling, text, whole } from '../ground/checks'
import { seconds } from '../ground/clock'
import { note, type Deed } from '../staff/log'
import { REPEAT_S } from '../staff/repeats'
import { allEntries } from './ledger'
import { clientOf, GB, LOOK_MS, newLinks, type PanelClient } from './panel'
import { MAIN_PANEL, panels, readyFor, type Panel } from './panels'
import { once, repeatKey } from './purchases'
import {
  allServices,
  CHANGED,
  endsAsSeen,
  endService,
  linksOf,
  needAsSeen,
  seen,
  setEnd,
  tellOwner,
  turn,
  type StoredService,
} from './services'
import { allLinks } from './share-links'

/**
 * Shows staff one service with its state on the panel, and lets them switch, renew, edit, reset,
 * give new links to or delete it. A request finds the service here, waits for its panel with
 * readyFor, and then changes the stored service and the panel's client together, since both hold
 * the limit and whether it is on. What staff saw is compared with the present state only after
 * that wait, because an owner or another admin may have acted meanwhile. Changes end in `log`,
 * which writes to the staff log and tells the owner.
 */
function serviceIn(c: Asked): { me: Account; service: StoredService } {
  const me = admin(c)
  const number = idIn(c)
  const service = allServices().find(({ id }) => id === number)
  if (!service) throw new Refusal('سرویس پیدا نشد', 404)
  return { me, service }
}

/**
 * Returns the client object itself: callers set its `enabled`, `limit` and `used` directly.
 * Calling it before the first change means that a service which is gone is refused with nothing
 * half done.
 */
function onPanel({ id, status }: StoredService): PanelClient {
  const client = clientOf(id)
  if (!client || status === 'deleted') throw new Refusal('این سرویس دیگر روی سرور نیست', 409)
  return client
}

/**
 * A service without a panel_id belongs to the main panel. The result is undefined once the panel
 * has been deleted.
 */
const panelOf = ({ panel_id = MAIN_PANEL }: StoredService): Panel | undefined =>
  panels.list.find(({ id }) => id === panel_id)

/** Stands in the log of the service's owner, after its name, and is told to them. */
function log(c: Asked, action: Deed['action'], service: StoredService, what: string): void {
  // The owner's account may be gone, and then the entry is written without a user.
  const user = accountOf(service.user_id)
  const text = `سرویسِ ${service.email} ${what}`
  note(c, action, { ...(user && { user }), target: service.email, text })
  tellOwner(service, text)
}

api.get('/admin/services/:id/live', async c => {
  const { service: stored } = serviceIn(c)
  if (stored.status === 'deleted') throw new Refusal('این سرویس حذف شده', 404)
  // A copy, so that the panel's name goes into the answer and not into the stored service.
  const service = { ...stored, panel: panelOf(stored)?.name ?? '' }
  try {
    await readyFor(service, LOOK_MS)
    const { uuid, used, limit, enabled } = onPanel(service)
    // `links` comes after the spread and replaces what linksOf may give, so staff see all places
    // whatever their own client can do. The end turns from seconds into milliseconds, with 0 for
    // none.
    const live = {
      ...linksOf(c, service),
      links: allLinks(service.service_type, uuid),
      used: Math.round(used),
      totalGB: limit,
      expiryTime: (service.expiry_at ?? 0) * 1000,
      enable: enabled,
    }
    return c.json({ service, live, err: '' })
  } catch (failure) {
    // A panel that doesn't answer is no failure of this page: staff still get the stored service,
    // with the reason in `err`. Anything but a Refusal is a real error and goes on up.
    if (!(failure instanceof Refusal)) throw failure
    return c.json({ service, live: null, err: failure.message })
  }
})

/** Its money went back, and nobody has paid for it since. Switched off it stays ended: its owner could switch anything else on again. */
const isPaidBack = ({ status, price, user_id, email }: StoredService): boolean =>
  status === 'refunded' ||
  (!price && allEntries().some(entry => entry.kind === 'refund' && entry.user_id === user_id && entry.note === email))

api.post('/admin/services/:id/toggle', async c => {
  const { service } = serviceIn(c)
  const { enable, was } = await bodyOf(c, { enable: flag, was: maybe(text(20)) })
  await readyFor(service)
  const client = onPanel(service)
  // Only a refund since staff looked stops the switch. Other changes of status don't, as the wish
  // to have it on or off still makes sense.
  if (was && was !== service.status && service.status === 'refunded')
    throw new Refusal('پولِ این سرویس همین حالا برگشت — برگرد و وضعیتِ تازه را ببین', 409)
  // Panel and stored status must both agree already; if just one does, the switch goes on and
  // brings them in line.
  if (client.enabled === enable && service.status === (enable ? 'active' : 'disabled')) return c.json({ already: true })
  if (enable && service.expiry_at && service.expiry_at <= seconds())
    throw new Refusal('زمانِ این سرویس تمام شده — اول تمدیدش کن', 409)
  // Must run while the status still says 'refunded', because nothing else here tells that the
  // price was given back.
  if (enable && service.status === 'refunded') service.price = 0
  // The last argument is the status for switching off. A refunded service that was switched on has
  // price 0 and a refund in the ledger, so isPaidBack still knows it and it goes back to
  // 'refunded', not 'disabled'.
  turn(service, enable, isPaidBack(service) ? 'refunded' : 'disabled')
  service.held = !enable
  log(c, 'admin.svc_toggle', service, enable ? 'روشن شد' : 'خاموش شد')
  return done(c)
})

const DAY = 86_400
const gb = telling('حجم حداکثر ۱۰۰٬۰۰۰ گیگ است', whole(0, 100_000))
const days = telling('مدت حداکثر ۳۶۵۰ روز است', whole(0, 3650))

/** Free accounts have less than one. */
const gigabytes: typeof gb = value =>
  typeof value === 'number' && value > 0 && value < 1000 ? Math.round(value * 100) / 100 : gb(value)
/**
 * Used for the new figures and for those staff saw, so both are rounded alike: 0.256 becomes 0.26
 * on either side and can be compared with ===.
 */
const figures = { gb: gigabytes, days }

/** On what staff have decided. */
const asSeen = maybe(fields({ ...figures, expiry_at: maybe(whole()), status: maybe(text(20)) }))
/** Whose money went back since then would get the service for nothing. */
const isAsSeen = (service: StoredService, from: NonNullable<ReturnType<typeof asSeen>>): boolean =>
  from.gb === service.gb &&
  from.days === service.days &&
  endsAsSeen(service, from.expiry_at) &&
  (!from.status || from.status === service.status || service.status !== 'refunded')

/** More time or volume brings back what had ended, not what somebody has switched off. */
function wake(service: StoredService, client: PanelClient): void {
  // The time or volume has been added by now, but the service stays off until it is switched on.
  if (service.status === 'disabled') return
  // Its money went back, so it is a gift from now on: nothing is left to be given back again.
  if (service.status === 'refunded') service.price = 0
  // Comes last, since both checks above need the old status.
  service.status = 'active'
  client.enabled = true
}

/** What is left stays; a service that has ended goes on from now. */
function extend(service: StoredService, days: number, gb: number): void {
  // All refusals stand before the first change, so a refused renewal leaves service and client as
  // they were.
  const client = onPanel(service)
  // No end and no limit are stored as empty or 0. Adding to them would turn 'unlimited' into, say,
  // 10 gigabytes, which takes away instead of giving.
  if (days && !service.expiry_at) throw new Refusal('این سرویس انقضا ندارد — «تنظیمِ دقیق» را بزن', 409)
  if (gb && !service.gb) throw new Refusal('حجمِ این سرویس نامحدود است — «تنظیمِ دقیق» را بزن', 409)
  // With 5 days left, 30 more end in 35 days; 5 days after the end, they end 30 days from now.
  const from = Math.max(service.expiry_at ?? 0, seconds())
  // Volume alone would mark a service as active whose time is over.
  if (!days && service.expiry_at && service.expiry_at <= seconds())
    throw new Refusal('زمانِ این سرویس تمام شده — روز هم اضافه کن', 409)
  // Must come before the sums below, to keep the size the service had before staff added to it.
  // With 20 gigabytes and 10 more, `gb` becomes 30 while the plan stays at 20; a second renewal
  // leaves the plan alone.
  service.plan ??= { gb: service.gb, days: service.days }
  service.gb += gb
  client.limit += gb * GB
  service.days += days
  // With volume alone the end stays where it is.
  if (days) setEnd(service, from + days * DAY)
  wake(service, client)
}

/**
 * A part that is 0 is dropped, so that 10 gigabytes and 0 days read as the volume alone.
 */
const size = (gb: number, days: number): string =>
  [gb && `${gb.toLocaleString('fa')} گیگ`, days && `${days.toLocaleString('fa')} روز`].filter(Boolean).join(' و ')

api.post('/admin/services/:id/renew', async c => {
  const { me, service } = serviceIn(c)
  const { add_days, add_gb, key, from } = await bodyOf(c, {
    add_days: days,
    add_gb: gb,
    key: repeatKey,
    from: asSeen,
  })
  if (!add_days && !add_gb) throw new Refusal('زمان یا حجمی بنویس')
  return c.json(
    await once(
      me,
      key,
      () => {
        // Inside `once`, because the renewal itself changes the figures: sent again, the same
        // request would no longer match what staff saw.
        if (from && !isAsSeen(service, from)) throw new Refusal(CHANGED, 409, { now: service })
        extend(service, add_days, add_gb)
        log(c, 'admin.svc_renew', service, `${size(add_gb, add_days)} بیشتر شد`)
        return {}
      },
      () => readyFor(service),
    ),
  )
})

api.post('/admin/services/:id/edit', async c => {
  const { service } = serviceIn(c)
  const { gb, days, reset_traffic, from } = await bodyOf(c, {
    ...figures,
    reset_traffic: flag,
    from: asSeen,
  })
  await readyFor(service)
  const client = onPanel(service)
  // True when the same edit has gone through already. Its end was counted from an earlier moment,
  // so one sent again 3 seconds later differs by 3, and less than REPEAT_S counts as equal.
  // Without days both sides are 0.
  const asWanted =
    service.gb === gb &&
    service.days === days &&
    Math.abs((service.expiry_at ?? 0) - (days && seconds() + days * DAY)) < REPEAT_S
  if (from && !asWanted && !isAsSeen(service, from)) throw new Refusal(CHANGED, 409, { now: service })
  // What has neither limit nor end isn't renewed, so it has no plan and is none.
  if (!gb && !days) delete service.plan
  else if (service.gb || service.days) service.plan ??= { gb: service.gb, days: service.days }
  // Unlike a renewal, this replaces the figures: volume and days become what was typed, and the
  // end is counted from now, whatever was left.
  Object.assign(service, { gb, days })
  client.limit = gb * GB
  if (reset_traffic) client.used = 0
  // 0 days means no end, which is stored as null.
  setEnd(service, days ? seconds() + days * DAY : null)
  wake(service, client)
  log(
    c,
    'admin.svc_edit',
    service,
    `${gb ? `${gb.toLocaleString('fa')} گیگ` : 'نامحدود'} و ${days ? `${days.toLocaleString('fa')} روزه` : 'بدونِ انقضا'} شد`,
  )
  return done(c)
})

api.post('/admin/services/:id/reset', async c => {
  const { service } = serviceIn(c)
  await readyFor(service)
  // Only the usage goes back to 0; limit, end and status stay, so this doesn't bring back a
  // service that has ended.
  onPanel(service).used = 0
  log(c, 'admin.svc_reset', service, 'مصرفش صفر شد')
  return done(c)
})

api.post('/admin/services/:id/rotate', async c => {
  const { service } = serviceIn(c)
  await readyFor(service)
  newLinks(onPanel(service))
  log(c, 'admin.svc_rotate', service, 'لینکِ تازه گرفت')
  return done(c)
})

api.post('/admin/services/:id/delete', async c => {
  const { service } = serviceIn(c)
  const { from } = await bodyOf(c, { from: seen })
  await readyFor(service)
  // Deleting again is answered as done, without a second log entry or message. onPanel isn't used
  // here, as it would refuse a deleted service.
  if (service.status !== 'deleted') {
    // Has to come before endService, while the service is still in the state to compare with.
    needAsSeen(service, from)
    endService(service)
    log(c, 'admin.svc_delete', service, 'حذف شد')
  }
  return done(c)
})
