// Other people's VPN apps that take our configurations.
import './apps.css'
import { appBadge, normApp } from './app-badge'
import { $, $$ } from '../../core/dom'
import { switchTab } from '../../core/frame/dock'
import { IS_IOS } from '../../core/frame/platform'
import { fill, html, type Markup } from '../../core/markup'
import { srv } from '../../core/net/origins'
import { safeMedia } from '../../core/safe'
import { S } from '../../core/state'
import { I } from '../../core/ui/icons'
import { closeSheet, sheet } from '../../core/ui/sheet'
import { skeletonRows } from '../../core/ui/states'
import { PLATFORMS } from '../help/platforms'
import { serverLink } from '../help/server-link'
import { cachedPaint } from '../cached-paint'

type Platform = keyof typeof PLATFORMS
export interface AppsInfo {
  apps?: Partial<Record<Platform, string>>
  app_links?: Partial<Record<Platform, { name?: string; url?: string; icon?: string }[]>>
  app_icons?: Record<string, string>
  apk_sizes?: Record<string, number>
  apk_size?: number
}
interface AppLink {
  name: string
  url: string
  icon: string
}

/** What the staff recommend for one kind of device; an address that is no web page is left out. */
export function platformLinks({ apps, app_links }: AppsInfo, platform: Platform): AppLink[] {
  const all = [
    ...(apps?.[platform] ? [{ name: 'دانلود مستقیم', url: apps[platform], icon: '' }] : []),
    ...(app_links?.[platform] ?? []),
  ]
  return all.flatMap(({ name, url, icon }) => {
    const link = serverLink(url)
    return link ? [{ name: name || 'دانلود', url: link, icon: icon ?? '' }] : []
  })
}

function thisDevice(): Platform {
  const agent = navigator.userAgent
  if (IS_IOS) return 'ios'
  return agent.includes('Windows NT') ? 'windows' : agent.includes('Mac OS X') ? 'mac' : 'android'
}

function iconOfApp({ name, icon }: AppLink, icons: Record<string, string> = {}): Markup {
  const key = normApp(name)
  const picture = safeMedia((Object.hasOwn(icons, key) && icons[key]) || icon)
  if (picture)
    return html`
      <img class="app-badge" src="${srv(picture)}" alt="" width="40" height="40" />
    `
  return (
    appBadge(name) ??
    html`
      <span class="mark-box" aria-hidden="true">${String.fromCodePoint(name.trim().codePointAt(0) ?? 63)}</span>
    `
  )
}

/** Opens at once, with what the device knows: in a shutdown the server may answer nothing. */
export function clientAppsSheet(): void {
  sheet(
    html`
      <h2>برنامه‌های اتصال</h2>
      <p class="sheet-lead">کانفیگ‌هایت در همهٔ این برنامه‌ها کار می‌کند. یکی را نصب کن و برگرد.</p>
      <div data-apps>${skeletonRows(4)}</div>
      <button class="button wide" data-own>
        ${I.dl}
        <span>
          دانلودِ اپِ
          <bdi>${S.appName || 'Vesk'}</bdi>
        </span>
      </button>
    `,
    panel => {
      $('[data-own]', panel)!.onclick = () => {
        closeSheet()
        switchTab('download')
      }
      const place = $('[data-apps]', panel)!
      let chosen = thisDevice()
      const draw = (info: AppsInfo): void => {
        const tabs = (Object.keys(PLATFORMS) as Platform[]).filter(platform => platformLinks(info, platform).length)
        if (!tabs.includes(chosen)) chosen = tabs[0] ?? chosen
        fill(
          place,
          tabs.length
            ? html`
                <div class="chips">
                  ${tabs.map(
                    platform => html`
                      <button class="chip" data-platform="${platform}" aria-pressed="${String(platform === chosen)}">
                        ${PLATFORMS[platform]}
                      </button>
                    `,
                  )}
                </div>
                <div class="sheet-rows client-apps">
                  ${platformLinks(info, chosen).map(
                    app => html`
                      <a class="row" href="${app.url}" target="_blank" rel="noopener noreferrer">
                        ${iconOfApp(app, info.app_icons)}
                        <span class="row-body"><b class="row-title ltr">${app.name}</b></span>
                        <span class="row-end">${I.dl}</span>
                      </a>
                    `,
                  )}
                </div>
              `
            : html`
                <p class="sheet-none">هنوز برنامه‌ای معرفی نشده</p>
              `,
        )
        for (const chip of $$('[data-platform]', place))
          chip.onclick = () => {
            chosen = chip.dataset.platform as Platform
            draw(info)
            $('[aria-pressed="true"]', place)!.focus()
          }
      }
      cachedPaint<AppsInfo>('/shop/info', draw).catch(() => draw({}))
    },
  )
}
