// What staff set for the days of an outage, and what they close meanwhile.
import { admin } from '../accounts/accounts'
import { api } from '../ground/api'
import { isOn, json, setting } from '../ground/settings'
import { isSwitch, isText, isNumber, staffSettings, type SettingCheck } from './settings'

/**
 * A check answers false when the text is right and the message for staff when it isn't. With
 * `chat` allowed, `["chat"]` and `[]` pass, `["x"]` gets the first message, and text that isn't
 * JSON the second.
 */
const isKeys =
  (...allowed: string[]): SettingCheck =>
  text => {
    try {
      const keys = JSON.parse(text) as unknown
      return !(Array.isArray(keys) && keys.every(key => allowed.includes(key as string))) && 'این بخش وجود ندارد'
    } catch {
      return 'این درخواست درست نرسید — دوباره امتحان کن'
    }
  }

staffSettings({
  maintenance: isSwitch,
  maintenance_msg: isText(300),
  maintenance_sections: isKeys('store', 'vpn', 'services', 'configs', 'wallet', 'chat'),
  hidden_sections: isKeys('chat', 'store', 'wallet'),
  vpn_light: isSwitch,
  sub_mirror: isSwitch,
  vpn_recheck_min: isNumber(5, 60),
  // Empty is allowed. Otherwise https origins joined by commas, with a port if need be, but
  // without spaces, a path or a closing slash.
  access_origins: text =>
    !!text && !/^https:\/\/[a-z0-9.-]+(:\d+)?(,https:\/\/[a-z0-9.-]+(:\d+)?)*$/i.test(text) && 'آدرس درست نیست',
})

api.get('/admin/maint', c => {
  admin(c)
  return c.json({
    on: isOn('maintenance'),
    sections: json('maintenance_sections', []),
    msg: setting('maintenance_msg'),
    hidden: json('hidden_sections', []),
  })
})
