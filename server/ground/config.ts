// What the client reads first: the service's settings and who is signed in.
import type { MiddlewareHandler } from 'hono'
import type { AppConfig, StartFlow } from '../../src/core/config'
import build from '../../package.json' with { type: 'json' }
import { asker, ownRecord } from '../accounts/accounts'
import { lostLoginOf } from '../accounts/sessions'
import { api, control, done, Refusal, type Web } from './api'
import { olderThan } from './builds'
import { vapidKey } from './push'
import { amount, change, commaList, isOn, json, knownSetting, lines, setting } from './settings'

/**
 * The build the client is told is the newest. A value in the `client_build` setting wins; when it
 * is empty, `||` falls back to the version in package.json, so a plain deployment needs no
 * setting.
 */
export function newestBuild(): string {
  return setting('client_build') || build.version
}

/** Staff choose a background by its bare key; "none" leaves the theme's own. */
function defaultWallpaper(): string {
  // A value made only of letters, digits and underscores counts as a bare key and gets the prefix:
  // `night` becomes `preset:night`. The value `none`, an empty setting and anything holding
  // another character, such as a path or a value that already starts with `preset:`, go out
  // unchanged.
  const chosen = setting('default_wallpaper')
  return /^\w+$/.test(chosen) && chosen !== 'none' ? `preset:${chosen}` : chosen
}

/**
 * The `install_` entries go out as booleans, while the `desktop_` ones pass on the stored text of
 * their settings untouched.
 */
function gates(): AppConfig['gates'] {
  return {
    install_android: isOn('gate_install_android'),
    install_ios: isOn('gate_install_ios'),
    install_desktop: isOn('gate_install_desktop'),
    desktop_windows: setting('app_desktop_windows'),
    desktop_windows32: setting('app_desktop_windows32'),
    desktop_mac: setting('app_desktop_mac'),
  }
}

/** The offer to install is one switch, wherever staff turn it. */
function startFlow(): StartFlow {
  const flow = json<StartFlow>('start_flow', {})
  // `install` is written after the spread so that it replaces whatever the stored flow says about
  // it: a stored `install: { on: true }` still goes out as `on: false` while `install_prompt` is
  // off. The other items and fields of the flow are kept, and a flow without `items` works too,
  // since spreading undefined adds nothing.
  return { ...flow, items: { ...flow.items, install: { on: isOn('install_prompt') } } }
}

/**
 * Because of `||`, a limit of 0 counts as not set: `upload_max_mb` then goes out as 150 and
 * `group_max` as 500. `install_prompt` is sent both here and inside `start_flow`, read from the
 * same switch, so the two agree. When `home_tiles` comes back undefined, the key is missing from
 * the JSON altogether.
 */
function ui(): AppConfig['ui'] {
  return {
    upload_max_mb: amount('upload_max_mb') || 150,
    group_max: amount('group_max_members') || 500,
    default_theme: setting('default_theme'),
    default_wallpaper: defaultWallpaper(),
    install_prompt: isOn('install_prompt'),
    home_tiles: json('home_tiles', undefined),
    hero_title: setting('hero_title'),
    hero_sub: setting('hero_sub'),
    support_tiles: json('support_tiles', []),
    start_flow: startFlow(),
  }
}

// Answers both signed-in and signed-out callers, so nobody is refused here. `updateFirst` names
// this path as an exception, which lets an outdated build still read `min_app_build`;
// `maintenance` makes no such exception for it.
api.get('/config', c => {
  const me = asker(c)
  // The answer holds the caller's own record and settings that staff can change at any moment. A
  // stored copy could show the previous person after a sign-out, or keep an old setting alive.
  c.header('Cache-Control', 'no-store')
  // The body carries either `me` or `signed_out`, not both. `wallpaper` stands after the spread of
  // `ownRecord(me)` so that it overrides the one in there. With `??`, the default steps in just
  // for a person whose wallpaper is null or undefined, and `|| null` turns an empty default into
  // null: with `night` as the default, somebody without a choice gets `preset:night`.
  return c.json({
    ...(me
      ? { me: { ...ownRecord(me), wallpaper: me.wallpaper ?? (defaultWallpaper() || null) } }
      : { signed_out: lostLoginOf(c) }),
    app_name: setting('app_name'),
    version: setting('app_version') || build.version,
    changelog: lines('changelog'),
    client_build: newestBuild(),
    apk_build: setting('apk_build') || build.version,
    min_buy_build: setting('min_buy_build'),
    min_app_build: setting('min_app_build'),
    ice_servers: json('ice_servers', []),
    vapid_key: vapidKey(),
    push_inhouse: isOn('push_inhouse'),
    maint_sections: json('maintenance_sections', []),
    maint_msg: setting('maintenance_msg'),
    hidden_sections: json('hidden_sections', []),
    access_origins: commaList('access_origins'),
    geo_probe_host: setting('geo_probe_host'),
    vpn_recheck_min: amount('vpn_recheck_min'),
    vpn_light: isOn('vpn_light'),
    sub_mirror: isOn('sub_mirror'),
    signup_bonus: amount('signup_bonus'),
    otp_enabled: isOn('otp_enabled'),
    official_channel_id: amount('official_channel_id'),
    reseller_perks: lines('reseller_perks'),
    gates: gates(),
    ui: ui(),
  })
})

/** Ways in that stay open: without them no admin could open the rest again. */
const ALWAYS_OPEN = new Set(['/api/auth/params', '/api/login', '/api/logout'])

/** While the whole app is closed only admins get through. */
export const maintenance: MiddlewareHandler<Web> = async (c, next) => {
  // Any one of the three conditions lets the request through, the cheapest first: `asker` is
  // consulted only when the app is closed and the path isn't an open one. A caller who isn't
  // signed in has no role and so is turned away. `ALWAYS_OPEN` is matched against the whole path,
  // `/api` included, so a path below one of its entries isn't covered.
  if (!isOn('maintenance') || ALWAYS_OPEN.has(c.req.path) || asker(c)?.role === 'admin') return next()
  // An empty message becomes undefined, which JSON leaves out, so the client finds either a real
  // text in `error` or no such field. `maintenance: true` tells this 503 from one with another
  // cause.
  return c.json({ maintenance: true, error: setting('maintenance_msg') || undefined }, 503)
}

/** Builds that no longer work are sent for an update. What names no build, such as an upload, isn't judged. */
export const updateFirst: MiddlewareHandler<Web> = async (c, next) => {
  // This local `build` is the version the request names; inside this function it hides the `build`
  // imported from package.json.
  const build = c.req.header('X-App-Version')
  // A request is refused only if all five conditions fail: it names a build, `olderThan` finds
  // that build older than `min_app_build`, the path is neither a way in nor the config, and the
  // asker is no admin. The config stays readable so that an old build can learn which one is
  // needed. The admin check comes last, so the asker is looked up just for requests that are about
  // to be refused.
  if (
    !build ||
    !olderThan(build, setting('min_app_build')) ||
    ALWAYS_OPEN.has(c.req.path) ||
    c.req.path === '/api/config' ||
    asker(c)?.role === 'admin'
  )
    return next()
  // 426 is HTTP's "Upgrade Required". The `update_required` field lets the client recognise the
  // case without reading the Persian text.
  throw new Refusal('این نسخه دیگر کار نمی‌کند — برنامه‌ات را به‌روز کن', 426, { update_required: true })
}

// Takes an object of setting names and values and stores all of it or nothing: the names are
// checked before the first change. Values may be of any JSON type and are turned into text on the
// way.
control.post('/settings', async c => {
  const settings = await c.req.json<Record<string, unknown>>()
  // One unknown name refuses the whole body, and the answer lists every unknown one. With `{
  // app_name: 'x', app_nmae: 'y' }` nothing is stored, not even the valid `app_name`.
  const unknown = Object.keys(settings).filter(key => !knownSetting(key))
  if (unknown.length) return c.json({ error: `no such setting: ${unknown.join(', ')}` }, 400)
  // Strings are kept as they are, so they gain no quotes. Booleans become numbers first: true is
  // stored as `1` and false as `0`. Everything else is stored as its JSON: 150 as `150`, a list as
  // `["a","b"]`, and null as the word `null`.
  const asText = (value: unknown): string =>
    typeof value === 'string' ? value : JSON.stringify(typeof value === 'boolean' ? Number(value) : value)
  // Hands over all settings in a single call, with each value already text.
  change(Object.fromEntries(Object.entries(settings).map(([key, value]) => [key, asText(value)])))
  return done(c)
})
