// What staff write for everybody: help, links, banner, terms, versions, the app's own look, and the messages at its start.
import { admin, everybody } from '../accounts/accounts'
import { api, done, Refusal } from '../ground/api'
import { bodyOf, flag, fields, maybe, oneOf, listOf, whole } from '../ground/checks'
import { push } from '../ground/push'
import { change, declareSettings, isOn, json, setting } from '../ground/settings'
import { note } from './log'
import { isJson, isNumber, isOneOf, isSwitch, isText, onSetting, staffSettings, type SettingCheck } from './settings'

const isLink: SettingCheck = text => !!text && !/^https:\/\/\S{1,295}$/i.test(text) && 'لینک باید با https:// شروع شود'
const isBuild =
  (most: number): SettingCheck =>
  text =>
    !!text && !(/^\d+(\.\d+){1,3}$/.test(text) && text.split('.').length <= most) && 'شمارهٔ نسخه درست نیست'

staffSettings({
  faq_json: isJson(),
  guide_steps: isJson(),
  shop_notes: isJson(),
  reseller_perks: isText(3000),
  app_links: isJson(),
  tutorials: isJson(),
  app_android: isLink,
  app_ios: isLink,
  app_windows: isLink,
  app_mac: isLink,
  gate_install_android: isSwitch,
  gate_install_ios: isSwitch,
  gate_install_desktop: isSwitch,
  app_desktop_windows: isLink,
  app_desktop_windows32: isLink,
  app_desktop_mac: isLink,
  app_version: isText(20),
  changelog: isText(7000),
  min_app_build: isBuild(3),
  min_buy_build: isBuild(4),
  banner_text: isText(300),
  banner_kind: isOneOf('info', 'warn', 'promo'),
  terms_text: isText(8000),
  test_enabled: isSwitch,
  test_mb: isNumber(1, 100_000),
  test_hours: isNumber(1, 720),
  test_max: isNumber(0, 100),
  app_name: isText(40),
  home_tiles: isJson(500),
  hero_title: isText(80),
  hero_sub: isText(160),
  default_theme: isText(40),
  default_wallpaper: isText(40),
  install_prompt: isSwitch,
  group_max_members: isNumber(2, 1000),
  upload_max_mb: isNumber(10, 500),
  support_tiles: isJson(3000),
})

onSetting.banner_text = text => {
  if (text) for (const { id } of everybody()) push(id, { title: setting('app_name'), body: text, go: 'home' })
}

api.post('/admin/app-icons', async c => {
  admin(c)
  const { app_icons: icons } = await bodyOf(c, { app_icons: value => value as Record<string, unknown> | undefined })
  const fits =
    icons &&
    typeof icons === 'object' &&
    Object.entries(icons).every(
      ([key, icon]) => /^[a-z0-9]{1,60}$/.test(key) && typeof icon === 'string' && icon.length <= 300,
    )
  if (!fits) throw new Refusal('این درخواست درست نرسید — دوباره امتحان کن')
  change({ app_icons: JSON.stringify(icons) })
  note(c, 'admin.settings', { target: 'app_icons:changed' })
  return done(c)
})

const QUEUE = ['renew', 'rc', 'reward', 'install'] as const
const START = {
  order: [...QUEUE],
  max: 2,
  delay: 0.7,
  gap: 1.2,
  items: {
    renew: { on: true },
    rc: { on: true },
    reward: { on: true },
    install: { on: true },
    contacts: { on: true, days: 4 },
    coach: { on: true },
    rc_buy: { on: true },
  },
}
declareSettings({ start_flow: '{}' })
const GATES = ['install_android', 'install_ios', 'install_desktop'] as const

api.get('/admin/start-flow', c => {
  admin(c)
  const stored = json<Partial<typeof START>>('start_flow', {})
  return c.json({
    // The offer to install is the switch that the app's look has too.
    flow: { ...START, ...stored, items: { ...START.items, ...stored.items, install: { on: isOn('install_prompt') } } },
    defaults: START,
    gates: {
      ...Object.fromEntries(GATES.map(gate => [gate, isOn(`gate_${gate}`)])),
      desktop_ready: !!(setting('app_desktop_windows') || setting('app_desktop_mac')),
      notif: true,
    },
  })
})

const pause = (value: unknown): number => {
  if (typeof value !== 'number' || !(value >= 0.3 && value <= 30)) throw new Refusal('ثانیه‌ها باید بین ۰٫۳ و ۳۰ باشند')
  return value
}
const item = fields({ on: flag })

api.post('/admin/start-flow', async c => {
  admin(c)
  const { flow, gates } = await bodyOf(c, {
    flow: fields({
      order: listOf(oneOf(...QUEUE), QUEUE.length),
      max: whole(1, 7),
      delay: pause,
      gap: pause,
      items: fields({
        renew: item,
        rc: item,
        reward: item,
        install: item,
        contacts: fields({ on: flag, days: whole(1, 90) }),
        coach: item,
        rc_buy: item,
      }),
    }),
    gates: maybe(fields({ install_android: maybe(flag), install_ios: maybe(flag), install_desktop: maybe(flag) })),
  })
  const changed = GATES.filter(gate => gates?.[gate] !== undefined)
  change({
    start_flow: JSON.stringify(flow),
    install_prompt: flow.items.install.on ? '1' : '0',
    ...Object.fromEntries(changed.map(gate => [`gate_${gate}`, gates![gate] ? '1' : '0'])),
  })
  note(c, 'admin.settings', {
    target: ['start_flow:changed', ...changed.map(gate => `gate_${gate}:${gates![gate] ? 1 : 0}`)].join(','),
  })
  return done(c)
})
