// Where one gets this app: for the device in hand first, and for the others.
import './apps.css'
import { installHelp, iosInstallSheet } from './install-help'
import type { AppsInfo } from './client-apps'
import { app } from '../../core/app'
import { APP_VERSION } from '../../core/build'
import { $, $$ } from '../../core/dom'
import { faNum } from '../../core/format'
import { IS_IOS, isStandalone } from '../../core/frame/platform'
import { attributes, fill, html, type Markup } from '../../core/markup'
import { httpUrl } from '../../core/safe'
import { PUBLIC_ORIGIN } from '../../core/net/origins'
import { apkPublicUrl, APK_URL, deviceAbi } from '../../core/net/package-link'
import { NATIVE } from '../../core/shell'
import { S } from '../../core/state'
import { I, icon, SET_IC } from '../../core/ui/icons'
import { toast } from '../../core/ui/toast'
import { cachedPaint } from '../cached-paint'
import { copyToast } from '../../core/ui/copy-toast'
import { innerPage } from '../inner-page'
import { toggleQR } from '../qr-toggle'

export type Platform = 'android' | 'windows' | 'mac' | 'ios'
declare module '../../core/state' {
  interface State {
    /** The tab shown last on the download page. */
    dlPlat?: Platform
    /** Bytes of the Android package for this phone, as last known. */
    _apkSize?: number
  }
}

const agent = navigator.userAgent
const ON_ANDROID = NATIVE || /android/i.test(agent)
const DL_PLATS: Record<Platform, readonly [name: string, icon: Markup]> = {
  android: ['اندروید', icon('bot')],
  windows: ['ویندوز', icon('grid-2x2')],
  mac: ['مک', icon('monitor')],
  ios: ['آیفون', icon('smartphone')],
}
const MB = 1_048_576

function thisDevice(): Platform {
  if (ON_ANDROID) return 'android'
  if (IS_IOS) return 'ios'
  return agent.includes('Windows NT') ? 'windows' : agent.includes('Mac OS X') ? 'mac' : 'android'
}

/** One decimal at most: ۴۴٫۵ مگابایت. */
export function sizeText(bytes: number | undefined): string {
  return bytes ? `${faNum(Math.floor((bytes / MB) * 10 + 0.5) / 10)} مگابایت` : ''
}

/** Android's own number where it is too old for the app. */
function tooOld(): number {
  const version = NATIVE ? 0 : Number(/android (\d+)/i.exec(agent)?.[1])
  return version >= 1 && version <= 6 ? version : 0
}

interface Offer {
  link: string
  meta: string
  note: Part
}
type Part = Markup | string

function offerOf(platform: Platform, bits: number, size: string): Offer {
  const name = S.appName || 'Vesk'
  if (platform === 'android')
    return {
      link: apkPublicUrl(),
      meta: `نسخهٔ ${faNum(S.clientBuild || APP_VERSION)}${size && ` · ${size}`}`,
      note: html`
        نسخهٔ رسمی
        <bdi>${name}</bdi>
        ${''}، مستقیم از سرور خودمان.
      `,
    }
  if (platform === 'ios')
    return {
      link: PUBLIC_ORIGIN(),
      meta: 'وب‌اپ — بدونِ اپ‌استور، از Safari',
      note: html`
        در Safari: دکمهٔ اشتراک ←
        <b class="ltr">Add to Home Screen</b>
        ${''}.
      `,
    }
  const link =
    httpUrl(
      platform === 'mac' ? S.gates?.desktop_mac : bits === 64 ? S.gates?.desktop_windows : S.gates?.desktop_windows32,
    ) ?? ''
  const meta = platform === 'mac' ? 'macOS 12 به بعد · Apple Silicon و Intel' : `ویندوز ۱۰ و ۱۱ · ${faNum(bits)} بیتی`
  return {
    link,
    meta: link ? meta : 'به‌زودی منتشر می‌شود',
    note:
      platform === 'mac' ? 'یک فایل برای همهٔ مک‌ها، با VPN داخلی.' : 'نصب بدون نیاز به رمز مدیر سیستم، با VPN داخلی.',
  }
}

export async function renderDownload(view: HTMLElement): Promise<void> {
  innerPage(
    view,
    'دانلود اپ',
    html`
      <div id="dlBody"></div>
    `,
  )
  const body = $('#dlBody', view)!
  let bits = !agent.includes('Windows NT') || /win64|x64|wow64|amd64/i.test(agent) ? 64 : 32
  S.dlPlat ??= thisDevice()
  const paint = (): void => {
    if (!body.isConnected) return
    drawPlatform(body, S.dlPlat!, bits)
    for (const tab of $$('[data-platform]', body))
      tab.onclick = () => {
        S.dlPlat = tab.dataset.platform as Platform
        paint()
      }
    const other = $('[data-bits]', body)
    if (other)
      other.onclick = () => {
        bits = 96 - bits
        paint()
      }
  }
  paint()
  await cachedPaint<AppsInfo>('/shop/info', ({ apk_sizes: sizes, apk_size }) => {
    const size = Number(sizes?.[deviceAbi()] ?? sizes?.universal ?? apk_size)
    if (!size || size === S._apkSize) return
    S._apkSize = size
    paint()
  }).catch(() => {
    /* the page does without the size */
  })
}

function drawPlatform(body: HTMLElement, platform: Platform, bits: number): void {
  const name = S.appName || 'Vesk'
  const size = sizeText(S._apkSize)
  const old = platform === 'android' ? tooOld() : 0
  const { link, meta, note } = offerOf(platform, bits, size)
  const update = platform === 'android' && NATIVE && app.updateAvailable()
  const here = (platform === 'android' && NATIVE) || (platform === 'ios' && !ON_ANDROID && IS_IOS && isStandalone())
  const tag = update
    ? html`
        <span class="tag good">نسخهٔ تازه</span>
      `
    : html`
        <span class="tag">
          ${here ? 'نصب شده' : platform === 'ios' ? 'بدونِ اپ‌استور' : link ? 'آخرین نسخه' : 'به‌زودی'}
        </span>
      `
  const off = (words: string): Markup => html`
    <button class="button main wide" disabled>${words}</button>
  `
  const get = old
    ? off('این گوشی پشتیبانی نمی‌شود')
    : update
      ? html`
          <button class="button main wide" data-do="update">به‌روزرسانی به ${faNum(S.clientBuild)}</button>
        `
      : platform === 'ios'
        ? here
          ? off('روی همین گوشی نصب است')
          : html`
              <button class="button main wide" data-do="ios">نصب روی آیفون</button>
            `
        : !link
          ? off('به‌زودی')
          : platform === 'android'
            ? html`
                <a class="button main wide" href="${APK_URL()}" download="vesk.apk" data-do="get">${I.dl}دانلود</a>
              `
            : html`
                <a class="button main wide" href="${link}" target="_blank" rel="noopener noreferrer">${I.dl}دانلود</a>
              `
  const otherBuild =
    platform === 'windows' && httpUrl(bits === 64 ? S.gates?.desktop_windows32 : S.gates?.desktop_windows)
  fill(
    body,
    html`
      <div class="dl-tabs segment" role="tablist">
        ${Object.entries(DL_PLATS).map(
          ([key, [label, art]]) => html`
            <button role="tab" data-platform="${key}" aria-selected="${String(key === platform)}">
              ${art} ${label}
            </button>
          `,
        )}
      </div>
      <section class="card dl-card">
        <span class="dl-word" dir="ltr" aria-hidden="true">
          ves${''}
          <i>k</i>
        </span>
        <div class="dl-title">
          <h2>
            <bdi>${name}</bdi>
            برای ${DL_PLATS[platform][0]}
          </h2>
          ${tag}
        </div>
        <p class="muted">${meta}</p>
        ${get}
        <div class="buttons">
          <button class="button" data-do="copy" ${!link && attributes`disabled`}>${I.copy}کپی لینک</button>
          <button class="button" data-do="qr" aria-pressed="false" ${!link && attributes`disabled`}>
            ${I.qr}کد QR
          </button>
        </div>
        <div class="dl-qr" hidden></div>
        <p class="dl-note">
          ${icon('shield')}
          <span>
            ${old ? `این گوشی اندروید ${faNum(old)} دارد و اپ از اندروید ۷ به بعد نصب می‌شود. همین سایت را در مرورگر باز نگه دار — همهٔ امکاناتِ اپ را دارد.` : note}
          </span>
        </p>
      </section>
      ${
        otherBuild &&
        html`
          <button class="button bare wide" data-bits>نسخهٔ ${faNum(96 - bits)} بیتی را می‌خواهی؟</button>
        `
      }
      ${
        platform !== 'ios' &&
        (platform === 'android' || link) &&
        html`
          <button class="button bare wide" data-do="help">${SET_IC.wrench}نصب نشد؟</button>
        `
      }
    `,
  )
  body.onclick = ({ target }) => {
    const button = (target as Element).closest<HTMLElement>('[data-do]')
    switch (button?.dataset.do) {
      case 'get':
        return toast('در حال دانلودِ اپ… ⬇️')
      case 'update':
        return void app.openUpdatePrompt()
      case 'ios':
        return iosInstallSheet()
      case 'copy':
        return void copyToast(link, 'لینکِ آخرین نسخه کپی شد ✅')
      case 'qr':
        return toggleQR(button, $('.dl-qr', body)!, link, 200)
      case 'help':
        return installHelp(platform, size)
    }
  }
}
