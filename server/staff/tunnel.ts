// Stands in for the server's way out through a white server: configs, a guard that changes them, tests that take their time.
// A link whose host ends in ".invalid" reaches nothing.
import { admin } from '../accounts/accounts'
import { api, control, done, Refusal } from '../ground/api'
import { bodyOf, flag, matching, maybe, oneOf, telling, text } from '../ground/checks'
import { later, seconds } from '../ground/clock'
import { amount, declareSettings, isOn } from '../ground/settings'
import { table } from '../ground/state'
import { note } from './log'
import { isNumber, isSwitch, staffSettings } from './settings'

// Keeps a pretend tunnel in one table and answers the staff's requests about it without opening a
// connection. Tests of configs have no timer: a run is little more than its start time, and
// testNow works out from the clock how far it has come whenever somebody asks. Starting by hand
// and the guard's change both go through switchOn. Family-only mode, frpc and transparent mode
// depend on each other, so routes ask familyOnly and isTransparent, and the latter also ends the
// mode when its conditions no longer hold.
declareSettings({
  tunnel_family_only: '0',
  panel_poll_tunnel_min: '30',
  tunnel_links_cache_h: '6',
  supabase_via_tunnel: '0',
})
staffSettings({
  tunnel_family_only: isSwitch,
  panel_poll_tunnel_min: isNumber(2, 1440),
  tunnel_links_cache_h: isNumber(0, 72),
  supabase_via_tunnel: isSwitch,
})

/**
 * What works says shows in pick only once tested_at is set; until then the config is graded
 * untested.
 */
interface Config {
  name: string
  works: boolean
  tested_at?: number
}
interface Run {
  began: number
  total: number
  lite: boolean
}
const tunnel = table('tunnel', () => ({
  configs: [
    { name: 'white-fra-3', works: true },
    { name: 'white-hel-1', works: true },
    { name: 'reserve-2', works: false },
  ] as Config[],
  active: '',
  running: false,
  auto: true,
  frpc: false,
  history: [] as { text: string }[],
  run: undefined as Run | undefined,
  finished: 0,
  was_lite: false,
  /** When transparent mode began, and whether it was confirmed. */
  transparent: 0,
  kept: false,
  fails: 0,
}))

const EXIT = '192.0.2.31'
const EACH_S = 12
const STAGES = ['connect', 'speed', 'parallel', 'hold']
const CONFIRM_S = 180
const familyOnly = (): boolean => tunnel.frpc || isOn('tunnel_family_only')

/** The tests go on by the clock. */
function testNow(): object {
  // With 31 seconds passed, floor(31 / 12) makes done 2, so the first two configs have their
  // times, began + 12 and began + 24. The remainder is 7, and floor(7 / 12 * 4) is 2, so the third
  // config is at the stage "parallel".
  const { run } = tunnel
  if (run) {
    const passed = seconds() - run.began
    const done = Math.floor(passed / EACH_S)
    // Times are reckoned from the start of the run, so asking late or often gives the same ones.
    for (const config of tunnel.configs.slice(0, done))
      config.tested_at = run.began + EACH_S * (tunnel.configs.indexOf(config) + 1)
    if (done < run.total)
      return {
        running: true,
        current: tunnel.configs[done]?.name,
        stage: STAGES[Math.floor(((passed % EACH_S) / EACH_S) * STAGES.length)],
        done,
        total: run.total,
        lite: run.lite,
      }
    // The end is reckoned too: three configs finish at began + 36, even if nobody asks until much
    // later.
    Object.assign(tunnel, { run: undefined, finished: run.began + run.total * EACH_S, was_lite: run.lite })
  }
  return { finished: tunnel.finished || undefined, lite: tunnel.was_lite }
}

function pick(): object {
  // This comes first because it writes the tested_at by which the rows below are graded.
  const test = testNow()
  const { auto, history, fails } = tunnel
  // Here at is the place in tunnel.configs, before any sorting: a working config in first place
  // shows 2840, one in second place 2140.
  const rows = tunnel.configs.map(({ name, works, tested_at }, at) => ({
    name,
    tested_at,
    grade: !tested_at ? 'untested' : works ? 'stable' : 'dead',
    ...(tested_at && works && { speed_kbps: 2840 - at * 700, hold: '6/6', parallel: '4/4' }),
    ...(tested_at && !works && { last_error: 'no-connect' }),
  }))
  const rank = { stable: 0, untested: 1, dead: 2 } as Record<string, number>
  // The rows are a new array, so sorting them leaves tunnel.configs in the order that testNow
  // counts by. Rows of equal grade keep that order.
  return {
    installed: true,
    auto,
    rows: rows.sort((one, other) => rank[one.grade]! - rank[other.grade]!),
    history,
    test,
    stale: false,
    state: fails ? 'failing' : 'ok',
    fails,
    checked_at: seconds(),
  }
}

function switchOn(name: string, why: string): void {
  // The count of failures starts over, so the guard waits for three more before it changes again.
  Object.assign(tunnel, { active: name, running: true, fails: 0 })
  tunnel.history.unshift({ text: `${why}: ${name}` })
  // New entries come in front, so this cuts off the oldest and keeps twenty.
  tunnel.history.splice(20)
}
const configNamed = (name: string): Config => {
  const config = tunnel.configs.find(one => one.name === name)
  if (!config) throw new Refusal('این کانفیگ دیگر نیست', 404)
  return config
}

api.get('/admin/tunnel/status', c => {
  admin(c)
  const { running, active, frpc } = tunnel
  return c.json({
    configs: tunnel.configs.map(({ name }) => name),
    pick: pick(),
    running,
    active,
    xray: true,
    frpc,
    family_only: familyOnly(),
    ...(running && { exitIp: EXIT }),
  })
})
api.get('/admin/tunnel/pick', c => {
  admin(c)
  return c.json({ pick: pick() })
})
api.post('/admin/tunnel/pick-test', c => {
  admin(c)
  // Closes a run whose time is over; otherwise the next line would find it still there and begin
  // nothing.
  testNow()
  // A run under way is kept, so asking twice doesn't restart it. Whether it is lite is settled
  // here and stays so, even if family-only mode changes meanwhile.
  tunnel.run ??= { began: seconds(), total: tunnel.configs.length, lite: familyOnly() }
  return done(c)
})
const name = matching(/^[\w.-]{1,40}$/)
api.post('/admin/tunnel/start', async c => {
  admin(c)
  const config = configNamed((await bodyOf(c, { name })).name)
  // Refused before switchOn, so a tunnel that is already running stays on its config.
  if (!config.works) throw new Refusal('تونل با این کانفیگ روشن نشد', 502)
  switchOn(config.name, 'دستی روشن شد')
  note(c, 'tunnel.start', { target: config.name })
  return done(c)
})
api.post('/admin/tunnel/stop', c => {
  admin(c)
  // Both frpc and transparent mode need a running tunnel, so they go off with it. The name in
  // active stays.
  Object.assign(tunnel, { running: false, frpc: false, transparent: 0 })
  note(c, 'tunnel.stop')
  return done(c)
})
api.post('/admin/tunnel/add', async c => {
  admin(c)
  const given = await bodyOf(c, {
    name: telling('نام فقط با حروفِ انگلیسی، عدد، نقطه و خط تیره نوشته می‌شود', name),
    link: text(4000),
  })
  if (!/^(vless|vmess|trojan|ss):\/\/\S+$/.test(given.link))
    throw new Refusal('این لینک vless، vmess، trojan یا ss نیست')
  if (tunnel.configs.some(config => config.name === given.name)) throw new Refusal('کانفیگی با این نام هست', 409)
  if (given.link.includes('.invalid')) throw new Refusal('به سرورِ واسط نرسید — ذخیره نشد', 502)
  // Only the name is stored. With tested_at set, pick grades the config stable at once, without a
  // run.
  tunnel.configs.push({ name: given.name, works: true, tested_at: seconds() })
  // The link opens a way out that somebody pays for: it goes to the tunnel alone.
  note(c, 'tunnel.add', { target: given.name })
  return done(c)
})
api.post('/admin/tunnel/delete', async c => {
  admin(c)
  const { name: given, in_use } = await bodyOf(c, { name, in_use: maybe(flag) })
  const config = configNamed(given)
  const isActive = tunnel.active === config.name
  // Only an explicit false stops here: the sender took the config for idle, and now: true corrects
  // that. With in_use true or left out the deletion goes ahead, and the tunnel goes down with its
  // config.
  if (isActive && tunnel.running && in_use === false)
    throw new Refusal('تونل همین حالا با این کانفیگ کار می‌کند — برگرد و ببینش', 409, { now: true })
  tunnel.configs.splice(tunnel.configs.indexOf(config), 1)
  if (isActive) Object.assign(tunnel, { active: '', running: false })
  note(c, 'tunnel.delete', { target: config.name })
  return done(c)
})
api.post('/admin/tunnel/autopick', async c => {
  admin(c)
  tunnel.auto = (await bodyOf(c, { on: flag })).on
  note(c, 'tunnel.auto', { target: tunnel.auto ? '1' : '0' })
  return done(c)
})
api.post('/admin/tunnel/frpc', async c => {
  admin(c)
  const { on } = await bodyOf(c, { on: flag })
  // Only turning on needs the tunnel; turning off is accepted at any time.
  if (on && !tunnel.running) throw new Refusal('اول تونل را روشن کن', 409)
  tunnel.frpc = on
  note(c, 'tunnel.frpc', { target: on ? '1' : '0' })
  // Turning frpc off need not end family-only mode, since the setting can hold it on by itself.
  return c.json({ family_only: familyOnly() })
})

api.get('/admin/tunnel/thrift', c => {
  admin(c)
  return c.json({
    family_only: familyOnly(),
    family_reason: tunnel.frpc ? 'frpc' : 'setting',
    uses: ['پیام، فایل و تماسِ خانواده‌ها با خارج', 'اعلانِ گوشی‌هایی که خارج از کشورند'],
    tunnel_family_only: isOn('tunnel_family_only'),
    panel_poll_tunnel_min: amount('panel_poll_tunnel_min'),
    tunnel_links_cache_h: amount('tunnel_links_cache_h'),
    supabase_enabled: true,
    supabase_via_tunnel: isOn('supabase_via_tunnel'),
  })
})

/** Whoever locked themselves out by it gets back in: unconfirmed, it ends by itself. */
function isTransparent(): boolean {
  // Confirming lifts only the time limit: a stopped tunnel or family-only mode ends a confirmed
  // mode as well. A difference of exactly 180 seconds is still in time.
  if (
    tunnel.transparent &&
    (!tunnel.running || familyOnly() || (!tunnel.kept && seconds() - tunnel.transparent > CONFIRM_S))
  )
    Object.assign(tunnel, { transparent: 0, kept: false })
  return tunnel.transparent > 0
}
api.get('/admin/transparent/status', c => {
  admin(c)
  return c.json({ active: isTransparent(), keep: tunnel.kept ? 'set' : '', exit_ip: EXIT, family_only: familyOnly() })
})
api.post('/admin/transparent/on', c => {
  admin(c)
  // Under this condition or the next, isTransparent would end the mode as soon as it was asked.
  if (familyOnly()) throw new Refusal('تا حالتِ فقط‌خانواده روشن است، این حالت روشن نمی‌شود', 409)
  if (!tunnel.running) throw new Refusal('اول تونل را روشن کن', 409)
  // Turning it on again restarts the 180 seconds and takes back an earlier confirmation.
  Object.assign(tunnel, { transparent: seconds(), kept: false })
  later(CONFIRM_S * 1000, () => void isTransparent())
  note(c, 'transparent.on')
  return c.json({ exit_ip: EXIT })
})
api.post('/admin/transparent/keep', c => {
  admin(c)
  // Asking this way first ends a mode whose time has run out, so a late confirmation can't revive
  // it.
  if (!isTransparent()) throw new Refusal('مهلتِ تأیید تمام شد و سرور به حالتِ عادی برگشت', 409)
  tunnel.kept = true
  note(c, 'transparent.keep')
  return done(c)
})
api.post('/admin/transparent/off', c => {
  admin(c)
  Object.assign(tunnel, { transparent: 0, kept: false })
  note(c, 'transparent.off')
  return done(c)
})

// { how: 'fail' | 'well' }: the running config drops; at the third time the guard takes the next one that works.
control.post('/tunnel', async c => {
  const { how } = await bodyOf(c, { how: oneOf('fail', 'well') })
  tunnel.fails = how === 'fail' ? tunnel.fails + 1 : 0
  if (tunnel.fails >= 3 && tunnel.auto) {
    configNamed(tunnel.active).works = false
    // The failed config was marked as not working just above, so it can't be chosen again. The
    // first working one in list order is taken; if there is none, active and the count stay as
    // they are.
    const next = tunnel.configs.find(({ works }) => works)
    if (next) switchOn(next.name, 'خودکار عوض شد')
  }
  return done(c)
})
