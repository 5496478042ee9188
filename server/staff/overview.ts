// What the console's own page shows: money, people, what waits, the builds in use, the machine.
import { statfsSync } from 'node:fs'
import { availableParallelism, freemem, loadavg, totalmem } from 'node:os'
import { admin, everybody } from '../accounts/accounts'
import { clientState } from '../accounts/client-state'
import { allMessages } from '../chats/message-records'
import { api, control, done } from '../ground/api'
import { bodyOf, maybe, whole } from '../ground/checks'
import { inIran, later, now, seconds } from '../ground/clock'
import { newestBuild } from '../ground/config'
import { here } from '../ground/here'
import { canWake, push } from '../ground/push'
import { onlineNow } from '../ground/realtime'
import { amount, declareSettings, isOn, setting } from '../ground/settings'
import { saveSoon, table } from '../ground/state'
import { olderThan } from '../ground/builds'
import { allEntries, earned, isOfSales } from '../shop/ledger'
import { once, repeatKey } from '../shop/purchases'
import { allServices, connects } from '../shop/services'
import { note } from './log'
import { needs } from './needs'
import { isSwitch, staffSettings } from './settings'

declareSettings({ upd_nudge_daily: '0' })
staffSettings({ upd_nudge_daily: isSwitch })

const DAY = 86_400
/** Days begin when they do in Iran. */
export const dayOf = (unixSeconds: number): string => inIran(unixSeconds * 1000, 'en-CA', {})

/** The first second of a day in Iran, so many days ago. */
export function dayBegan(ago: number): number {
  // The clock on the wall in Iran, as hours, minutes and seconds. At 14:05:09 that makes 50,709
  // seconds to take off the present to reach midnight.
  const time = inIran(now(), 'en-GB', { timeStyle: 'medium' })
  const [hours, minutes, rest] = time.split(':').map(Number) as [number, number, number]
  // Days further back count 86,400 seconds each, so `dayBegan(6)` is today's midnight less
  // 518,400.
  return seconds() - hours * 3600 - minutes * 60 - rest - ago * DAY
}

/**
 * The beginning belongs to the span and the end doesn't, so an entry on the border of two
 * adjoining spans is counted once.
 */
export function revenue(from: number, to = Infinity): number {
  return earned(allEntries().filter(({ created_at }) => created_at >= from && created_at < to))
}

/**
 * What was sold on each day, oldest first. Days without a sale are left out, so a reader must not
 * take the place in the list for the date.
 */
export function daily(days: number): { d: string; v: number }[] {
  const sums = new Map<string, number>()
  for (const { amount: toman, created_at } of allEntries().filter(isOfSales)) {
    // The amount is subtracted, so an entry of -75,000 raises its day by 75,000. The span reaches
    // back from this very second, not from a midnight, so its oldest day may be counted in part.
    if (created_at > seconds() - days * DAY) sums.set(dayOf(created_at), (sums.get(dayOf(created_at)) ?? 0) - toman)
  }
  // Dates are written year first here, so sorting them as text sorts them by time.
  return [...sums].sort(([one], [other]) => one.localeCompare(other)).map(([d, v]) => ({ d, v }))
}

/** Figures of the machine; a trial sets its own. */
let machine: { cpu?: number | undefined; mem?: number | undefined; disk?: number | undefined } = {}
/** Percent. */
export function diskUsed(): number {
  const { blocks, bavail } = statfsSync(here.data)
  // A figure that was set wins, also when it is 0. Otherwise 1000 blocks with 250 available make
  // 75 percent; `bavail` leaves out what the system reserves, so that counts as used.
  return machine.disk ?? Math.round((1 - bavail / blocks) * 100)
}
function health(): object {
  const { blocks, bavail, bsize } = statfsSync(here.data)
  const gb = 2 ** 30
  // The load of the last minute is shared among the processors and capped: a load of 6 on 4 of
  // them would be 150 and shows as 100.
  return {
    cpu: machine.cpu ?? Math.min(100, Math.round((loadavg()[0]! / availableParallelism()) * 100)),
    mem: machine.mem ?? Math.round((1 - freemem() / totalmem()) * 100),
    disk: diskUsed(),
    disk_free_gb: Math.round((bavail * bsize) / gb),
    disk_total_gb: Math.round((blocks * bsize) / gb),
  }
}
control.post('/machine', async c => {
  // Replaces the three figures together. One that is left out is no longer set, and the real one
  // is measured again.
  machine = await bodyOf(c, { cpu: maybe(whole(0, 100)), mem: maybe(whole(0, 100)), disk: maybe(whole(0, 100)) })
  return done(c)
})

// `admin` stands first in each of these handlers for its refusal: a customer's request ends there,
// before any figure is read.
api.get('/admin/overview', c => {
  admin(c)
  const today = dayOf(seconds())
  const began = dayBegan(0)
  // Serves both the chart and today's revenue; a day without sales is missing from it, hence the 0
  // below. The seven days of the other figure are today and the six before it.
  const byDay = daily(14)
  return c.json({
    counts: needs(),
    daily: byDay,
    health: health(),
    kpis: {
      revenue_today: byDay.find(({ d }) => d === today)?.v ?? 0,
      revenue_7d: revenue(dayBegan(6)),
      online: onlineNow().length,
      users: everybody().length,
      msgs_today: allMessages().filter(({ created_at }) => created_at >= began).length,
      configs_active: allServices().filter(connects).length,
    },
  })
})

/**
 * Meant for people whose client state is known. Both users of it make sure of that first, so
 * nobody counts as behind merely because their app has never reported.
 */
const isBehind = (id: number): boolean => olderThan(clientState(id)?.version, newestBuild())

api.get('/admin/clients', c => {
  admin(c)
  const online = new Set(onlineNow())
  // Drops whoever has no client state and joins it to the id of the others in one go; that is why
  // `seen` can be lower than `total_users`.
  const people = everybody().flatMap(({ id }) => (clientState(id) ? [{ id, ...clientState(id)! }] : []))
  const versions = new Map<string, { version: string; platform: string; n: number }>()
  for (const { version, platform } of people) {
    // One row for each pair of version and platform, so the same version on two platforms gives
    // two rows. A new row starts at 0 because it is raised right after.
    const row = versions.get(`${version} ${platform}`) ?? { version, platform, n: 0 }
    row.n++
    versions.set(`${version} ${platform}`, row)
  }
  // The two vpn figures count people who are online now, whatever was last reported by the others.
  // `push_reach` is asked of everybody, also of those without a client state.
  return c.json({
    seen: people.length,
    total_users: everybody().length,
    latest: newestBuild(),
    on_latest: people.filter(({ id }) => !isBehind(id)).length,
    versions: [...versions.values()].sort((one, other) => other.n - one.n),
    online: online.size,
    vpn_on: people.filter(({ id, vpn }) => online.has(id) && vpn === 'connected').length,
    vpn_starting: people.filter(({ id, vpn }) => online.has(id) && vpn === 'connecting').length,
    push_reach: everybody().filter(({ id }) => canWake(id)).length,
    outdated_reachable: people.filter(({ id }) => isBehind(id) && canWake(id)).length,
    nudge_daily: isOn('upd_nudge_daily'),
  })
})

/** Tells those who lag behind, and answers how many that were. */
function tellOutdated(): number {
  const behind = everybody().filter(({ id }) => clientState(id) && isBehind(id) && canWake(id))
  for (const { id } of behind) push(id, { title: 'نسخهٔ تازه آماده است', body: 'برنامه‌ات را به‌روز کن', go: 'home' })
  return behind.length
}

api.post('/admin/notify-outdated', async c => {
  const me = admin(c)
  const { key } = await bodyOf(c, { key: repeatKey })
  // Sending and noting both stand inside `once`, so a repeat under the same key does neither
  // again. The prefix keeps this key apart from the same admin's other deeds.
  return c.json(
    await once(me, `outdated:${key}`, () => {
      const sent = tellOutdated()
      // Noted after sending, because the count is part of the target: 12 people make
      // `outdated:12`.
      note(c, 'admin.broadcast', { target: `outdated:${sent}` })
      return { sent }
    }),
  )
})

const HOUR_MS = 3_600_000
/**
 * The hour from 19:00 to 19:59 in Iran. The hourly look falls into it once; looking more often
 * would push several times in an evening.
 */
const EVENING = 19
/**
 * In seconds, like `release.at`, whereas `HOUR_MS` is in milliseconds for `later`.
 */
const THREE_WEEKS = 21 * DAY
/** Since when the newest build is out. */
const release = table('release', () => ({ build: '', at: 0 }))
/** Once an hour: is it evening in Iran, and the release still young? Later nobody wants to hear of it any more. */
function remind(): void {
  // Asks for the next turn before doing anything else, so an error further down doesn't end the
  // chain.
  later(HOUR_MS, remind)
  // Another build starts the three weeks anew, counted from the first turn that sees it, so up to
  // an hour late. The record is changed in place because `release` is the object that gets stored.
  if (release.build !== newestBuild()) Object.assign(release, { build: newestBuild(), at: seconds() })
  const hour = Number(inIran(now(), 'en-GB', { hour: '2-digit' }))
  if (isOn('upd_nudge_daily') && hour === EVENING && seconds() - release.at < THREE_WEEKS) tellOutdated()
  saveSoon()
}
// The first look comes an hour after the start. A server restarted at 19:30 looks at 20:30, so a
// restart in the evening doesn't push a second time.
later(HOUR_MS, remind)

/** What the tools' rows say of themselves; the room that knows a value adds it. */
export const shopState: Record<string, () => unknown> = {
  // Staff recognise the card by its last four digits; the whole number stays on the server.
  card_last4: () => setting('payment_card').slice(-4),
  autoapprove: () => isOn('receipt_autoapprove'),
  autoapprove_min: () => amount('receipt_autoapprove_min'),
  maintenance: () => isOn('maintenance'),
  pro_enabled: () => isOn('pro_enabled'),
  test_enabled: () => isOn('test_enabled'),
  test_mb: () => amount('test_mb'),
  test_hours: () => amount('test_hours'),
}
/** The names of the panels that don't answer. */
export const panelsDown: (() => string[])[] = []

api.get('/admin/home', c => {
  admin(c)
  // The page wants the names of the panels instead of their count, and `topups` as an object.
  // `total` passes through in `others` and still includes both.
  const { topups, panels_down: _, ...others } = needs()
  return c.json({
    needs: { ...others, topups: { n: topups }, panels_down: panelsDown.flatMap(names => names()) },
    state: Object.fromEntries(Object.entries(shopState).map(([name, read]) => [name, read()])),
  })
})

const RUNBOOK = `# وقتی اینترنتِ بین‌الملل قطع شد
**۱.** در «اتصال هنگام قطعی» حالتِ کم‌مصرف را روشن کن.
**۲.** در «تونل سرور هنگام قطعی» همهٔ راه‌ها را آزمایش کن و بهترین را نگه دار.
**۳.** آدرس‌های جایگزین را ببین: دست‌کم یکی باید از داخل باز شود.
**۴.** فروشِ سرویسِ بین‌الملل را خاموش کن و «نت ملی» را روشن بگذار.

# هر چند ساعت
پنل‌ها، فضای دیسک و درخواست‌های شارژ را نگاه کن. به مردم با یک **بنر** بگو چه چیزی کار می‌کند.

# وقتی وصل شد
کم‌مصرف را خاموش کن، بنر را بردار و از اطلاعات یک نسخهٔ پشتیبان بگیر.`

// The text goes out as it stands, with its marks for headings and bold; showing them is left to
// the console.
api.get('/admin/runbook', c => {
  admin(c)
  return c.json({ text: RUNBOOK })
})
