// From a loaded page to the running app, the install gate, or an honest word that there is no way to the server.
import { tell } from '../announce'
import { app } from '../app'
import type { AppConfig } from '../config'
import { deviceMemory } from '../device'
import { $ } from '../dom'
import { element, html } from '../markup'
import { api, ApiError } from '../net/api'
import { snapGet, snapPut } from '../net/copies'
import { LOGOUT_PENDING } from '../net/ended-session'
import { pickApiOrigin, reachableAltOrigin, rememberOrigins } from '../net/origins'
import { netFail } from '../net/status'
import { NATIVE, shell } from '../shell'
import { GUEST_ME, S, signedIn } from '../state'
import { startBackgroundWorker } from './background-worker'
import './frame.css'
import { setupKeyboardInset } from './keyboard'
import { keepInvite } from './links'
import { startGates } from './notif-gate'
import { startApp } from './start'

/** In a shutdown packets vanish without an answer: after this long the copy on the device opens the app. */
const COPY_AFTER_MS = 4000

/** Runs once a page. */
export async function init(): Promise<void> {
  keepInvite()
  startBackgroundWorker()
  setupKeyboardInset()
  try {
    app.applyTheme()
    takeConfig(await readConfig())
    tell('onBoot')
    if (signedIn() && app.showInstallGate?.()) return
    startApp()
    otaReady()
    if (signedIn()) app.e2eeSetup().catch(reason => console.error('[boot] key', reason))
    startGates()
  } catch (reason) {
    console.error('[boot] failed', reason)
    // A missing network is no fault of the page; its own failure lets the shell go back to the page before it.
    if (!S.me) otaReady()
    bootFailScreen()
  }
}

/** The shell keeps this copy of the page, which works. */
export function otaReady(): void { shell('otaReady') }

async function readConfig(): Promise<AppConfig> {
  const fresh = askServer()
  const stored = snapGet<AppConfig>('/config')
  const patience = new Promise(resolve => { setTimeout(resolve, COPY_AFTER_MS) }).then(() => stored)
  try {
    const first = await Promise.race([fresh, patience.then(copy => copy ? undefined : fresh)])
    if (first) return first
  } catch (reason) {
    if (!await stored) throw reason
  }
  S.bootOffline = true
  netFail()
  fresh.then(takeLateConfig, () => { /* the copy is in use already */ })
  return withoutEndedLogin((await stored)!.v)
}

async function askServer(): Promise<AppConfig> {
  await pickApiOrigin()
  await finishLogout()
  const config = withoutEndedLogin(await api<AppConfig>('/config'))
  void snapPut('/config', config)
  return config
}

async function finishLogout(): Promise<void> {
  if (!deviceMemory.get(LOGOUT_PENDING)) return
  try {
    await api('/logout', { method: 'POST', timeout: COPY_AFTER_MS })
  } catch (reason) {
    // Refused as nobody's: the login has ended already.
    if (!(reason instanceof ApiError) || reason.status !== 401) return
  }
  deviceMemory.del(LOGOUT_PENDING)
}

function withoutEndedLogin(config: AppConfig): AppConfig {
  return deviceMemory.get(LOGOUT_PENDING) ? { ...config, me: undefined } : config
}

/** The app runs from its copy already; what can still change under it does. */
function takeLateConfig(config: AppConfig): void {
  S.bootOffline = undefined
  if (S.me && config.me?.id === S.me.id) Object.assign(S.me, config.me)
  takeBuilds(config)
  tell('onConfig', config)
}

const list = <T>(value: T[] | undefined): T[] => Array.isArray(value) ? value : []
const text = (value: string | number | undefined): string => String(value ?? '').trim()

function takeBuilds(config: AppConfig): void {
  S.clientBuild = text(config.client_build)
  S.apkBuild = text(config.apk_build)
  S.changelog = list(config.changelog)
  S.vpnLight = !!config.vpn_light
  S.iceServers = list(config.ice_servers)
}

function takeConfig(config: AppConfig): void {
  takeBuilds(config)
  S.appName = document.title = config.app_name || S.appName
  S.maintSections = list(config.maint_sections)
  S.maintMsg = config.maint_msg || ''
  S.hiddenSections = list(config.hidden_sections)
  S.ui = config.ui || {}
  S.geoProbeHost = text(config.geo_probe_host)
  S.accessOrigins = list(config.access_origins)
  S.vpnRecheckMin = Number(config.vpn_recheck_min) || 15
  S.version = config.version || ''
  S.signupBonus = config.signup_bonus || 0
  S.vapidKey = config.vapid_key
  S.otpEnabled = !!config.otp_enabled
  S.officialId = config.official_channel_id || 0
  if (S.ui.upload_max_mb) app.applyUploadMax(S.ui.upload_max_mb)
  takeDefaultTheme(S.ui.default_theme)
  rememberOrigins(S.accessOrigins)
  S.me = config.me ?? GUEST_ME
  S.guest = !config.me
  S.gates = config.gates || {}
  S.pushInhouse = !!config.push_inhouse
}

function takeDefaultTheme(name: string | undefined): void {
  if (name && Object.hasOwn(app.THEMES, name)) deviceMemory.set('theme_default', name)
  else deviceMemory.del('theme_default')
  if (!deviceMemory.get('theme')) app.applyTheme()
}

/** Neither the server nor a copy on this device: only trying again leads on, or a mirror that answers. */
export function bootFailScreen(): void {
  if ($('.boot-fail')) return
  const screen = element(html`<div class="boot-fail" role="alertdialog" aria-modal="true" aria-labelledby="bootFailTitle">
    <div class="empty"><span class="empty-art" aria-hidden="true">📡</span>
      <h1 id="bootFailTitle">اتصال به سرور برقرار نشد</h1>
      <p>ممکنه شبکه‌ات موقتاً این نشانی را مسدود کرده باشد. دوباره تلاش کن، یا از سرورِ آینه (پشتیبان) وارد شو.</p>
      <button class="button main wide">تلاشِ دوباره</button>
    </div></div>`)
  $('button', screen)!.onclick = () => location.reload()
  document.body.append(screen)
  requestAnimationFrame(() => screen.classList.add('show'))
  // The shell tries all its servers again by itself, and never leaves its own copy of the page.
  if (!NATIVE) void offerMirror(screen)
}

async function offerMirror(screen: HTMLElement): Promise<void> {
  const origin = await reachableAltOrigin()
  if (!origin || !screen.isConnected) return
  const mirror = element(html`<button class="button wide">رفتن به سرورِ آینه<small class="ltr">${origin.replace('https://', '')}</small></button>`)
  mirror.onclick = () => { location.href = `${origin}/` }
  $('.empty', screen)!.append(mirror)
}
