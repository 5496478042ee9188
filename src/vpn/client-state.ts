// Tells the server which build runs on which kind of device, and whether a tunnel is up: never what is in it.
import { APP_VERSION } from '../core/build'
import { notifPermState } from '../core/frame/notif-gate'
import { IS_IOS, isStandalone } from '../core/frame/platform'
import { api } from '../core/net/api'
import { NATIVE, nativeConfig, shell } from '../core/shell'
import { signedIn } from '../core/state'
import { diag } from './engine'
import { read, watch } from './tunnel'

const BEAT_MS = 60_000

let heartbeat: ReturnType<typeof setInterval> | undefined
/** What mattered in the last report. */
let told = ''

/** Reports while the app is on screen: its start, once a minute, and each change of the tunnel. */
function start(): void {
  if (heartbeat) return
  const whenSeen = (): void => {
    if (!document.hidden) void report(true)
  }
  heartbeat = setInterval(whenSeen, BEAT_MS)
  document.addEventListener('visibilitychange', whenSeen)
  void report(true)
  // Its byte counters change every second, which is no news.
  let last: string | undefined
  watch(({ state }) => {
    if (state === last) return
    last = state
    void report()
  })
}

async function report(force = false): Promise<void> {
  if (!signedIn()) return
  const { state: vpn } = read()
  const notif = await notifPermState()
  const platform = NATIVE ? 'android-app' : IS_IOS ? 'ios' : 'web'
  const news = [APP_VERSION, platform, vpn, notif].join('|')
  if (!force && news === told) return
  told = news
  try {
    await api('/client/state', {
      method: 'POST',
      body: { version: APP_VERSION, platform, kind: kind(), notif, sdk: diag()?.sdk ?? 0, vpn },
    })
  } catch {
    told = '' /* the next report goes out whatever it holds */
  }
}

function kind(): string {
  if (NATIVE)
    return /windows|mac|desktop/i.test(nativeConfig().platform ?? '') || shell('installer') === 'desktop'
      ? 'desktop-app'
      : 'android-app'
  if (IS_IOS) return isStandalone() ? 'ios-pwa' : 'ios-browser'
  if (isStandalone()) return 'pwa'
  return /android/i.test(navigator.userAgent) ? 'android-browser' : 'desktop-browser'
}

export const CLIENT_STATE = { start, report }
