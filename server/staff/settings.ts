// The one way in which staff change the service's settings: each key is known, and its text is checked.
import { admin } from '../accounts/accounts'
import { api, done, Refusal } from '../ground/api'
import { change, setting } from '../ground/settings'
import { note } from './log'

/** Answers what is wrong with a text, in words for staff; nothing when it is right. */
export type SettingCheck = (text: string) => string | undefined | false

const checks: Record<string, SettingCheck> = {}
/** Each group of tools names the settings that it may write. */
export function staffSettings(named: Record<string, SettingCheck>): void {
  Object.assign(checks, named)
}

export const isSwitch: SettingCheck = text => !/^[01]$/.test(text) && 'روشن یا خاموش؟'
export const isNumber =
  (least: number, most: number): SettingCheck =>
  text =>
    !(/^\d+(\.\d+)?$/.test(text) && Number(text) >= least && Number(text) <= most) &&
    `عددی از ${least.toLocaleString('fa')} تا ${most.toLocaleString('fa')} بنویس`
export const isText =
  (most: number): SettingCheck =>
  text =>
    text.length > most && `حداکثر ${most.toLocaleString('fa')} نویسه`
export const isOneOf =
  (...values: string[]): SettingCheck =>
  text =>
    !values.includes(text) && 'این گزینه وجود ندارد'
export const isJson =
  (most = 50_000): SettingCheck =>
  text => {
    if (text.length > most) return 'خیلی طولانی است'
    try {
      JSON.parse(text)
      return undefined
    } catch {
      return 'این درخواست درست نرسید — دوباره امتحان کن'
    }
  }

/** Told after a setting has changed, with its new text and the one before. */
export const onSetting: Record<string, (now: string, before: string) => void> = {}

/** How much of a value the log may hold. */
const SECRET = /token|password|key$|secret/
function inWords(key: string, text: string): string {
  if (!text) return `${key}:removed`
  if (key === 'payment_card') return `${key}:••••${text.slice(-4)}`
  return SECRET.test(key) || text.length > 20 || /[,:\n]/.test(text) ? `${key}:changed` : `${key}:${text}`
}

api.post('/admin/settings', async c => {
  admin(c)
  const given = await c.req.json<unknown>().catch(() => undefined)
  if (!given || typeof given !== 'object' || Array.isArray(given))
    throw new Refusal('این درخواست درست نرسید — دوباره امتحان کن')
  const now: Record<string, string> = {}
  for (const [key, value] of Object.entries(given)) {
    if (!Object.hasOwn(checks, key) || typeof value !== 'string') throw new Refusal(`تنظیمِ «${key}» شناخته نشد`)
    const wrong = checks[key]!(value)
    if (wrong) throw new Refusal(wrong)
    if (value !== setting(key)) now[key] = value
  }
  const before = Object.fromEntries(Object.keys(now).map(key => [key, setting(key)]))
  change(now)
  if (Object.keys(now).length)
    note(c, 'admin.settings', {
      target: Object.entries(now)
        .map(([key, text]) => inWords(key, text))
        .join(','),
    })
  for (const [key, text] of Object.entries(now)) onSetting[key]?.(text, before[key]!)
  return done(c)
})
