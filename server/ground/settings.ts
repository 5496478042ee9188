// The service's settings: one flat store of texts, from which every answer that carries settings is built.
import { table } from './state'

/** Only what somebody changed; the rest keeps its default. */
const changed = table('settings', (): Record<string, string> => ({}))

const defaults: Record<string, string> = {
  app_name: 'Vesk',
  // Without them the newest builds are those that are served here.
  client_build: '',
  apk_build: '',
  app_version: '',
  changelog: '',
  min_app_build: '',
  min_buy_build: '',
  access_origins: '',
  vpn_recheck_min: '15',
  vpn_light: '0',
  geo_probe_host: '',
  sub_mirror: '0',
  signup_bonus: '0',
  otp_enabled: '0',
  push_inhouse: '0',
  official_channel_id: '0',
  ice_servers: '[]',
  maintenance: '0',
  maintenance_sections: '[]',
  maintenance_msg: '',
  hidden_sections: '[]',
  upload_max_mb: '150',
  group_max_members: '500',
  default_theme: '',
  default_wallpaper: '',
  install_prompt: '1',
  home_tiles: '',
  hero_title: '',
  hero_sub: '',
  support_tiles: '[]',
  start_flow: '{}',
  gate_install_android: '0',
  gate_install_ios: '0',
  gate_install_desktop: '0',
  app_desktop_windows: '',
  app_desktop_windows32: '',
  app_desktop_mac: '',
  reseller_perks: '',
}

/** A subsystem's own settings with their defaults. */
export function declareSettings(more: Record<string, string>): void {
  Object.assign(defaults, more)
}

export function setting(key: string): string {
  return changed[key] ?? defaults[key] ?? ''
}
export function isOn(key: string): boolean {
  return setting(key) === '1'
}
/** A whole number; the default where the text holds none. */
export function amount(key: string): number {
  const number = Number(setting(key) || NaN)
  return Number.isFinite(number) ? number : Number(defaults[key]) || 0
}
export function lines(key: string): string[] {
  return setting(key)
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)
}
export function commaList(key: string): string[] {
  return setting(key)
    .split(',')
    .map(item => item.trim())
    .filter(Boolean)
}
/** A list or record kept as JSON; the other value where the text holds none. */
export function json<T>(key: string, otherwise: T): T {
  try {
    return JSON.parse(setting(key)) as T
  } catch {
    return otherwise /* empty or not JSON */
  }
}

export function knownSetting(key: string): boolean {
  return Object.hasOwn(defaults, key)
}
export function change(settings: Record<string, string>): void {
  Object.assign(changed, settings)
}
