// Which installed form of the app belongs on this device, and whether its browser is still let in.
import { IS_IOS, isStandalone } from '../core/frame/platform'
import { isOn } from '../core/pure/flag'
import { NATIVE } from '../core/shell'
import { S } from '../core/state'

/** "ios-other" is a browser on an iPhone that can't add anything to the home screen. */
export type Platform = 'android' | 'ios' | 'ios-other' | 'windows' | 'mac'

const agent = navigator.userAgent
export const ON_ANDROID: boolean = /android/i.test(agent) && !IS_IOS

/** The settings' links to installers, as far as they are safe to follow. */
export function installer(key: 'desktop_windows' | 'desktop_windows32' | 'desktop_mac'): string {
  const link = S.gates?.[key]?.trim() ?? ''
  return /^https:\/\//i.test(link) ? link : ''
}

/** Of all browsers on an iPhone only Safari itself can install a page. */
function iosSafari(): boolean {
  return (
    agent.includes('Safari/') &&
    !/CriOS|FxiOS|EdgiOS|OPiOS|OPT\/|YaBrowser|DuckDuckGo|GSA\/|FBAN|FBAV|Instagram|Line\/|Telegram|Snapchat|MicroMessenger|Twitter/i.test(
      agent,
    )
  )
}

/** What has to be installed before this browser may go on; nothing for administrators, who must reach the console from anywhere. */
export function installGateKind(): Platform | '' {
  if (NATIVE || (!S.guest && S.me?.role === 'admin')) return ''
  const { install_android, install_ios, install_desktop } = S.gates ?? {}
  // The app doesn't install on these: their browser is the only way in.
  if (/(android|windows nt) [1-6]\b/i.test(agent)) return ''
  if (/android/i.test(agent)) return isOn(install_android) ? 'android' : ''
  if (IS_IOS) return !isOn(install_ios) || isStandalone() ? '' : iosSafari() ? 'ios' : 'ios-other'
  if (!isOn(install_desktop)) return ''
  if (/Windows NT/i.test(agent)) return installer('desktop_windows') && 'windows'
  return /Macintosh|Mac OS X/i.test(agent) && installer('desktop_mac') ? 'mac' : ''
}
