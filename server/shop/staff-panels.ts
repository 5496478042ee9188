// What staff do with the VPN panels, and services that they make by hand.
import { accountOf, admin, byUsername, everybody, type Account } from '../accounts/accounts'
import { api, done, Refusal, type Asked } from '../ground/api'
import { bodyOf, flag, idIn, matching, maybe, oneOf, telling, text, whole } from '../ground/checks'
import { seconds } from '../ground/clock'
import { note } from '../staff/log'
import { doneLately } from '../staff/repeats'
import { panelReady } from './panel'
import { addPanel, isDown, MAIN_PANEL, panels, type Panel } from './panels'
import { KINDS } from './pricing'
import { once, repeatKey } from './purchases'
import { addService, allServices, checkNew, linksOf, tellOwner } from './services'

/**
 * Lets staff list, check, add, edit and delete VPN panels, and make a service by hand for
 * themselves or somebody else. Every route here checks for an admin first, partly through panelIn,
 * which also finds the panel by the id in the path. The routes work on the shared `panels.list`
 * and change its objects in place. runningOn ties panels to services: it feeds the counts staff
 * see and keeps a panel that is in use from being deleted. `auth` in each type below decides which
 * login a new panel must come with.
 */
const TYPES = [
  {
    value: '3x-ui',
    label: 'سه‌ایکس / 3x-ui',
    short: 'سه‌ایکس',
    auth: 'either',
    hint: 'آدرس را <b>با مسیرِ مخفی</b> بنویس.',
  },
  { value: 'pasargad', label: 'پاسارگارد (PasarGuard)', short: 'پاسارگارد', auth: 'userpass' },
  { value: 'marzban', label: 'مرزبان (Marzban)', short: 'مرزبان', auth: 'userpass' },
  { value: 'hiddify', label: 'هیدیفای (Hiddify)', short: 'هیدیفای', auth: 'token', token: 'UUIDِ ادمین' },
]
const WEEK = 7 * 86_400
/** Those that are paused too: their owners come back to the days that are left. */
const runningOn = ({ id }: Panel): ReturnType<typeof allServices> =>
  allServices().filter(
    ({ panel_id = MAIN_PANEL, status }) => panel_id === id && (status === 'active' || status === 'disabled'),
  )

/**
 * `down` is overwritten with undefined, which JSON leaves out, so the list says nothing of the
 * panel's state: the status route does.
 */
export const listedPanels = (): object[] =>
  panels.list.map(panel => ({ ...panel, down: undefined, clients: runningOn(panel).length }))

/**
 * Hands out the object from `panels.list` itself, so what a route assigns to it is in force at
 * once.
 */
function panelIn(c: Asked): Panel {
  admin(c)
  const number = idIn(c)
  const panel = panels.list.find(({ id }) => id === number)
  if (!panel) throw new Refusal('این پنل دیگر نیست', 404)
  return panel
}

api.get('/admin/panels', c => {
  admin(c)
  return c.json({ panels: listedPanels(), types: TYPES })
})

api.get('/admin/panels/status', c => {
  admin(c)
  return c.json({
    panels: panels.list.map(panel => {
      const down = isDown(panel)
      // `expiring` leaves out paused services and those without an end. An end three days away
      // counts, as 259,200 is less than 604,800, and so does one that has passed while the status
      // is still 'active'. When the panel is up, spreading `false` adds neither `since` nor
      // `error`; when it is down, the error names just the host and port from its address.
      return {
        id: panel.id,
        expiring: runningOn(panel).filter(
          ({ status, expiry_at }) => status === 'active' && expiry_at && expiry_at - seconds() < WEEK,
        ).length,
        status: {
          online: !down,
          checkedAt: seconds(),
          ...(down && {
            since: panel.down ?? seconds(),
            error: `connect ETIMEDOUT ${panel.api_url.replace(/^https?:\/\//, '').replace(/\/.*/, '')}`,
          }),
        },
      }
    }),
  })
})

// Nothing to do here, because the status route works out its answer anew on each request.
api.post('/admin/panels/status/refresh', async c => {
  admin(c)
  return done(c)
})

api.post('/admin/panels/:id/test', c => {
  const panel = panelIn(c)
  return c.json(isDown(panel) ? { ok: false, error: 'پنل جواب نداد' } : { ok: true, inbounds: 8, enabled: 7 })
})

/**
 * Serves both adding and editing. Token and password may be missing, since an edit needs to send
 * them only when they change. The address has at most 300 characters: 8 for the longer scheme and
 * 292 after it.
 */
const PANEL = {
  name: text(80, 1),
  api_url: matching(/^https?:\/\/\S{1,292}$/i),
  username: text(80),
  sub_sample: text(300),
  service_type: oneOf('both', ...KINDS),
  type: oneOf(...TYPES.map(({ value }) => value)),
  active: flag,
  manual_only: flag,
  token: maybe(text(500)),
  password: maybe(telling('رمز حداکثر ۲۰۰ نویسه است', text(200))),
}

api.post('/admin/panels', async c => {
  const me = admin(c)
  // Token and password are split off here, so neither the stored panel nor the value that
  // doneLately gets contains them. Only has_token and has_password tell later that they were
  // given.
  const { token, password, ...panel } = await bodyOf(c, PANEL)
  const { auth } = TYPES.find(({ value }) => value === panel.type)!
  const signs = !!panel.username && !!password
  // A 'token' type needs the token, a 'userpass' type needs both username and password, and
  // 'either' is content with one of the two ways.
  if (auth === 'token' ? !token : auth === 'userpass' ? !signs : !token && !signs)
    throw new Refusal('راهِ ورود به این پنل کامل نیست')
  return c.json(
    doneLately(
      me,
      panel,
      () => {
        const added = addPanel({ ...panel, has_token: !!token, has_password: !!password })
        note(c, 'admin.panel_add', { target: added.name })
        return { id: added.id }
      },
      made => panels.list.some(({ id }) => id === made.id),
    ),
  )
})

api.patch('/admin/panels/:id', async c => {
  const panel = panelIn(c)
  const { token, password, ...now } = await bodyOf(c, PANEL)
  // A token or password that is missing or empty adds nothing, so the flag from before stays. An
  // edit can set these flags but not clear them.
  Object.assign(panel, now, token && { has_token: true }, password && { has_password: true })
  note(c, 'admin.panel_edit', { target: panel.name })
  return done(c)
})

api.delete('/admin/panels/:id', c => {
  const panel = panelIn(c)
  // Paused services count as well, so a panel can't go while an owner may still come back to the
  // days that are left on it.
  const left = runningOn(panel).length
  if (left)
    throw new Refusal(
      `${left.toLocaleString('fa')} سرویس فعال روی این پنل است — اول جابه‌جایشان کن یا «فعال» را خاموش کن`,
      409,
    )
  panels.list.splice(panels.list.indexOf(panel), 1)
  note(c, 'admin.panel_delete', { target: panel.name })
  return done(c)
})

/** "@name", "#10012" as people read it on their own page, or nobody for whoever asks. */
function ownerOf(me: Account, typed: string): Account {
  // '#10012' gives 10012. For a username this is mostly NaN, which does no harm because the number
  // is used only after a '#'.
  const number = Number(typed.slice(1))
  // A number is looked up as a public id first and as an account id only if nobody has that public
  // id, so the public id wins where both would fit.
  const owner = !typed
    ? me
    : typed.startsWith('#')
      ? (everybody().find(({ public_id }) => public_id === number) ?? accountOf(number))
      : byUsername(typed.replace(/^@/, ''))
  // A closed account gets the same answer as one that doesn't exist.
  if (!owner || owner.closed) throw new Refusal('این کاربر پیدا نشد', 404)
  return owner
}

api.post('/admin/manual-config', async c => {
  const me = admin(c)
  const {
    user = '',
    panel_id,
    service_type,
    gb,
    days,
    note: why = '',
    key,
  } = await bodyOf(c, {
    user: maybe(text(60)),
    panel_id: matching(/^\d+$/),
    service_type: oneOf(...KINDS),
    gb: telling('حجم حداکثر ۱۰۰٬۰۰۰ گیگ است', whole(0, 100_000)),
    days: telling('مدت حداکثر ۳۶۵۰ روز است', whole(0, 3650)),
    note: maybe(text(120)),
    key: repeatKey,
  })
  // Owner and panel are settled before `once`, so a wrong name or a panel that is switched off or
  // down is refused before anything is made under this key.
  const owner = ownerOf(me, user)
  const panel = panels.list.find(({ id, active }) => id === Number(panel_id) && active)
  if (!panel) throw new Refusal('این پنل فعال نیست', 409)
  if (isDown(panel)) throw new Refusal('این پنل جواب نمی‌دهد', 502)
  return c.json(
    await once(
      me,
      key,
      () => {
        checkNew('')
        // The price is 0 because no money is taken here, and the panel is the one staff chose, by
        // its numeric id.
        const service = addService(owner, { service_type, gb, days, price: 0, panel_id: panel.id }, {})
        note(c, 'vpn.manual_config', {
          user: owner,
          target: service.email,
          text: `سرویسِ ${service.email} را از پشتیبانی گرفت${why && ` (${why})`}`,
        })
        // Staff who make a service for themselves aren't told about it. Both sides must be the
        // same account object for this to hold, as `me` is when no user was typed.
        if (owner !== me) tellOwner(service, `سرویسِ تازه‌ای گرفتی: ${service.email}`)
        return { for: owner.username, panel: panel.name, ...linksOf(c, service) }
      },
      panelReady,
    ),
  )
})
