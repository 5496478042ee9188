// The VPN services that people own: reading them, switching them off, a fresh link.
import { onClose, onWipe, signedIn, type Account } from '../accounts/accounts'
import { api, control, done, Refusal, site, type Asked } from '../ground/api'
import { bodyOf, fields, flag, id, idIn, maybe, oneOf, whole } from '../ground/checks'
import { now, seconds } from '../ground/clock'
import { here } from '../ground/here'
import { isPlain } from '../ground/plain'
import { push } from '../ground/push'
import { tell } from '../ground/realtime'
import {
  bySubscription,
  checkRoom,
  clientOf,
  dropClient,
  GB,
  grant,
  LOOK_MS,
  newLinks,
  panelReady,
  type PanelClient,
} from './panel'
import type { Kind } from './pricing'
import { allLinks, linksFor } from './share-links'
import { table } from '../ground/state'
import { note } from '../staff/log'

export interface StoredService {
  id: number
  user_id: number
  status: 'active' | 'disabled' | 'expired' | 'refunded' | 'deleted'
  /** The name its owner gave it. */
  note: string
  /** Its name on the panel, which is the only one of its kind. */
  email: string
  service_type: Kind
  /** 0 is unlimited. */
  gb: number
  /** 0 is without end. */
  days: number
  price: number
  /** What a renewal buys, where more was added or staff have set another size since: that belongs to this time only. */
  plan?: { gb: number; days: number } | undefined
  expiry_at: number | null
  /** Since when it is switched off, and up to when its end has moved on with that. */
  still_since?: number
  still_until?: number
  created_at: number
  is_test: boolean
  /** Began as a free test, and may have become a paid one. */
  from_test?: boolean | undefined
  auto_renew: boolean
  /** Staff have switched it off: nobody else switches it on, or pays for it. */
  held?: boolean
  /** The VPN panel that it was made on; the main one without. */
  panel_id?: number
}

const services = table('services', () => ({ last: 0, list: [] as StoredService[] }))

/** While a service is switched off its time stands still: the end moves on with the clock, so that the days left come back with it. */
export function allServices(): readonly StoredService[] {
  if (isPlain) return services.list
  const now = seconds()
  for (const service of services.list) {
    if (service.status !== 'disabled' || !service.expiry_at) continue
    service.expiry_at += now - (service.still_until ?? now)
    service.still_until = now
  }
  return services.list
}

/** Newest first. */
export function servicesOf(owner: Account): StoredService[] {
  return allServices()
    .filter(service => service.user_id === owner.id)
    .reverse()
}

/** Its links work now. */
export function connects({ status, expiry_at }: StoredService): boolean {
  return status === 'active' && (!expiry_at || expiry_at > seconds())
}

/** Its links stop at once; the record stays for the books. */
export function endService(service: StoredService): void {
  Object.assign(service, { status: 'deleted', auto_renew: false })
  dropClient(service.id)
}

// What was paid for goes on to its end, and isn't paid for again.
onClose.push(owner => {
  for (const service of servicesOf(owner)) service.auto_renew = false
})
onWipe.push(owner => {
  servicesOf(owner).forEach(endService)
  services.list = services.list.filter(({ user_id }) => user_id !== owner.id)
})

export const CHANGED = 'این سرویس همین حالا عوض شد — برگرد و مقدارِ تازه را ببین'
/** What staff saw of a service before they end it. */
export const seen = maybe(fields({ price: whole(), expiry_at: maybe(whole()) }))
/** Not asked of one that is switched off, whose end moves on. */
export const endsAsSeen = ({ status, expiry_at }: StoredService, at: number | undefined): boolean =>
  status === 'disabled' || (at ?? null) === expiry_at
/** Renewed since then: they would end what has just been paid for. */
export function needAsSeen(service: StoredService, from?: { price: number; expiry_at?: number | undefined }): void {
  if (from && (from.price !== service.price || !endsAsSeen(service, from.expiry_at)))
    throw new Refusal(CHANGED, 409, { now: service })
}

export type Size = Pick<StoredService, 'service_type' | 'gb' | 'days' | 'price'> & { panel_id?: number }

const isTaken = (name: string): boolean =>
  services.list.some(service => service.email.toLowerCase() === name.toLowerCase())

/** Everything that may refuse a new service: ask before any money moves. */
export function checkNew(name: string): void {
  if (!/^[\w.-]{0,32}$/.test(name)) throw new Refusal('نامِ کانفیگ فقط حروفِ انگلیسی، عدد، نقطه، - و _ می‌گیرد')
  if (name && isTaken(name)) throw new Refusal('این نام قبلاً گرفته شده — نامِ دیگری بنویس', 409)
  checkRoom()
}

export function addService(
  owner: Account,
  size: Size,
  given: { note?: string; is_test?: boolean } = {},
): StoredService {
  const number = ++services.last
  const service: StoredService = {
    note: '',
    is_test: false,
    from_test: given.is_test,
    ...given,
    ...size,
    id: number,
    user_id: owner.id,
    email: given.note && !isTaken(given.note) ? given.note : `${owner.username}_${number}`,
    status: 'active',
    expiry_at: null,
    created_at: seconds(),
    auto_renew: false,
  }
  services.list.push(service)
  begin(service)
  return service
}

/** Called when a service gets an end, for whoever looks after it then. */
export const onNewEnd: ((service: StoredService) => void)[] = []

/** Volume and time start from zero. */
export function begin(service: StoredService): void {
  grant(service.id, service.gb, service.days)
  delete service.plan
  service.status = 'active'
  setEnd(service, service.days ? seconds() + service.days * 86_400 : null)
}

/** Switches a service on, or off into this status. */
export function turn(service: StoredService, on: boolean, off: StoredService['status'] = 'disabled'): void {
  clientOf(service.id)!.enabled = on
  service.status = on ? 'active' : off
  service.still_since = service.still_until = seconds()
  setEnd(service, service.expiry_at)
}

/** What is refused to its owner while staff hold it. */
export function needFree({ held }: StoredService): void {
  if (held && !isPlain) throw new Refusal('این سرویس را پشتیبانی خاموش کرده — به پشتیبانی پیام بده', 409)
}

/** Staff have changed what somebody has: their open pages read it anew, and as no page says why, all their devices do. */
export function tellOwner({ user_id }: StoredService, body: string): void {
  if (isPlain) return
  tell(user_id, 'wallet:updated', { amount: 0 })
  push(user_id, { title: 'پشتیبانی', body, go: 'myconfigs' }, true)
}

export function setEnd(service: StoredService, at: number | null): void {
  service.expiry_at = at
  const client = clientOf(service.id)
  if (client) client.ends = (at ?? 0) * 1000
  for (const told of onNewEnd) told(service)
}

/** What its owner sees of it. */
function row(service: StoredService): StoredService & { gb_left?: number } {
  const client = clientOf(service.id)
  return { ...service, ...(client?.limit && { gb_left: Math.round(((client.limit - client.used) / GB) * 100) / 100 }) }
}

export function myService(c: Asked): { me: Account; service: StoredService } {
  const { me } = signedIn(c)
  const number = idIn(c)
  const service = allServices().find(one => one.id === number && one.user_id === me.id)
  if (!service || service.status === 'deleted') throw new Refusal('سرویس پیدا نشد', 404)
  return { me, service }
}

const capsOf = (c: Asked): string[] => (c.req.header('X-Client-Caps') ?? '').split(',').map(cap => cap.trim())

export interface Links {
  sub_url: string
  links: string[]
}
export function linksOf(c: Asked, service: StoredService): Links {
  const { uuid, sub } = clientOf(service.id)!
  return { sub_url: `http://localhost:${here.port}/sub/${sub}`, links: linksFor(capsOf(c), service.service_type, uuid) }
}

const live = (c: Asked, service: StoredService, { uuid, used, limit, enabled }: PanelClient): object => ({
  ...linksOf(c, service),
  copy_links: allLinks(service.service_type, uuid),
  used: Math.round(used),
  totalGB: limit,
  expiryTime: (service.expiry_at ?? 0) * 1000,
  enable: enabled,
})

api.get('/services', c =>
  c.json({
    services: servicesOf(signedIn(c).me)
      .filter(service => service.status !== 'deleted')
      .map(row),
  }),
)

api.get('/services/:id', async c => {
  const { service } = myService(c)
  try {
    await panelReady(LOOK_MS)
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    return c.json({ service: row(service), live: null, error: error.message })
  }
  const client = clientOf(service.id)
  return c.json(
    client
      ? { service: row(service), live: live(c, service, client) }
      : { service: row(service), live: null, error: 'این سرویس دیگر روی سرور نیست' },
  )
})

/** A service that is still running, or only switched off. */
function running(c: Asked): { me: Account; service: StoredService; client: PanelClient } {
  const { me, service } = myService(c)
  const client = clientOf(service.id)
  if (!client || (service.status !== 'active' && service.status !== 'disabled'))
    throw new Refusal('این سرویس تمام شده — اول تمدیدش کن', 409)
  return { me, service, client }
}

api.post('/services/:id/toggle', async c => {
  const { enable } = await bodyOf(c, { enable: flag })
  await panelReady()
  const { service } = running(c)
  if (enable) needFree(service)
  turn(service, enable)
  return done(c)
})

api.post('/services/:id/autorenew', async c => {
  const { on } = await bodyOf(c, { on: flag })
  const { me, service } = running(c)
  if (on && service.is_test) throw new Refusal('اکانتِ تست تمدید نمی‌شود — یک پلن بگیر', 409)
  service.auto_renew = on
  note(c, 'vpn.autorenew', {
    user: me,
    target: service.email,
    text: `تمدیدِ خودکارِ ${service.email} را ${on ? 'روشن' : 'خاموش'} کرد`,
  })
  return c.json({ auto_renew: on })
})

api.post('/services/:id/rotate', async c => {
  await panelReady()
  const { me, service, client } = running(c)
  newLinks(client)
  note(c, 'vpn.rotate', { user: me, target: service.email, text: `لینکِ ${service.email} را عوض کرد` })
  return c.json(linksOf(c, service))
})

/** What outside VPN apps read: all links, and in the headers what is left. */
site.get('/sub/:sub', async c => {
  const found = bySubscription(c.req.param('sub'))
  const service = found && services.list.find(one => one.id === found.serviceId)
  if (!service) throw new Refusal('این لینکِ اشتراک دیگر کار نمی‌کند', 404)
  await panelReady()
  const { uuid, used, limit } = clientOf(service.id)!
  c.header(
    'Subscription-Userinfo',
    `upload=0; download=${Math.round(used)}; total=${limit}; expire=${service.expiry_at ?? 0}`,
  )
  c.header('Cache-Control', 'no-store')
  return c.text(Buffer.from(allLinks(service.service_type, uuid).join('\n')).toString('base64'))
})

// { id, used_percent?, ends_in? (seconds, may have passed), status? }
control.post('/services', async c => {
  const body = await bodyOf(c, {
    id,
    used_percent: maybe(whole(0, 100)),
    ends_in: maybe(whole(-1e9)),
    status: maybe(oneOf('active', 'disabled', 'expired', 'refunded', 'deleted')),
  })
  const service = services.list.find(one => one.id === body.id)
  const client = clientOf(body.id)
  if (!service || !client) return c.json({ error: `no service ${body.id}` }, 404)
  if (body.used_percent !== undefined) client.used = (client.limit * body.used_percent) / 100
  if (body.status) turn(service, body.status === 'active', body.status)
  if (body.ends_in !== undefined) setEnd(service, Math.floor(now() / 1000) + body.ends_in)
  return done(c)
})
