// The shop's first screen: the account, the switch, and a few ways on.
import { announcedNamed } from '../../core/announce'
import { app } from '../../core/app'
import { $ } from '../../core/dom'
import { faWallet } from '../../core/format'
import { keepAnnouncement } from '../../core/frame/announcement'
import { switchTab } from '../../core/frame/dock'
import { sectionHidden } from '../../core/frame/sections'
import { fill, html, type Markup } from '../../core/markup'
import { cachedGet } from '../../core/net/copies'
import { S, type State, type User } from '../../core/state'
import { avatarHtml } from '../../core/ui/avatar'
import { I, SET_IC, icon } from '../../core/ui/icons'
import { HOME } from './switch'

export function renderShopHome(view: HTMLElement): void {
  const me = S.me!
  fill(
    view,
    html`
      <div class="home">
        <h1 class="spoken">خانه</h1>
        ${S.guest ? guestBar() : ownBar(me)}
        <div class="home-switch"></div>
        ${homeTilesHtml(me, extraTile(me))}
      </div>
    `,
  )
  view.onclick = ({ target }) => {
    const { tab, open } = (target as Element).closest<HTMLElement>('[data-tab], [data-open]')?.dataset ?? {}
    if (tab) switchTab(tab)
    else if (open) OPENS[open]!(view)
  }
  HOME.mount(view)
  readShopInfo().catch(() => {
    /* everything keeps what it had */
  })
}

const OPENS: Record<string, (view: HTMLElement) => unknown> = {
  account: () => app.authSheet('account'),
  accounts: view =>
    app.accountsSheet(() => {
      if (S.tab === 'home') renderShopHome(view)
    }),
  theme: view => {
    app.toggleTheme()
    fill($('[data-open="theme"]', view)!, themeIcon())
  },
  services: openServicesShelf,
  reseller: () => void app.resellerRequestSheet(),
}

const themeIcon = (): Markup => (document.documentElement.dataset.theme === 'dark' ? I.sun : I.moon)
const themeButton = (): Markup => html`
  <button class="icon-button" data-open="theme" aria-label="تغییر تم">${themeIcon()}</button>
`

function guestBar(): Markup {
  return html`
    <header class="home-bar">
      <button class="person" data-open="account">
        <span class="avatar" data-ava="1">${I.profile}</span>
        <span class="person-words">
          <small>سلام 👋</small>
          <b>مهمان</b>
        </span>
      </button>
      ${themeButton()}
      <button class="button soft" data-open="account">ورود / ثبت‌نام</button>
    </header>
  `
}

function ownBar({ display_name, username, avatar }: User): Markup {
  const person = html`
    ${avatarHtml({ title: display_name, avatar })}
    <span class="person-words">
      <small class="one-line">خوش آمدید</small>
      <b class="one-line"><bdi>${display_name || username}</bdi></b>
    </span>
  `
  return html`
    <header class="home-bar">
      <button class="person" data-open="accounts">${person}</button>
      ${themeButton()}
      ${
        !sectionHidden('wallet') &&
        html`
          <button class="wallet-chip" data-tab="wallet">
            ${I.wallet}
            <span class="spoken">کیف پول</span>
            <span id="hbWalletBal">${faWallet()}</span>
          </button>
        `
      }
    </header>
  `
}

/** The last shortcut is the one that fits the person. */
function extraTile({ role }: User): Markup | undefined {
  if (role === 'admin')
    return (
      announcedNamed('sections', 'admin') &&
      html`
        <button class="tile" data-tab="admin">
          ${I.admin}مدیریت
          <span class="badge" data-admin-badge hidden></span>
        </button>
      `
    )
  if (role === 'reseller')
    return (
      announcedNamed('sections', 'reseller') &&
      html`
        <button class="tile" data-tab="reseller">${icon('store')}نمایندگی</button>
      `
    )
  if (role === 'user')
    return html`
      <button class="tile" data-open="reseller">${icon('store')}نمایندگی</button>
    `
  return html`
    <button class="tile" data-open="services">${I.spark}خدمات</button>
  `
}

/** The shortcuts that the administrator chose, in that order. */
export function homeTilesHtml({ role }: User, extra: Markup | undefined): Markup | undefined {
  const tiles: Record<string, Markup | undefined> = {
    download:
      announcedNamed('sections', 'download') &&
      html`
        <button class="tile" data-tab="download">${I.dl}دانلود اپ</button>
      `,
    support:
      announcedNamed('sections', 'support') &&
      html`
        <button class="tile" data-tab="support">${SET_IC.support}پشتیبانی</button>
      `,
    extra,
  }
  const chosen = S.ui?.home_tiles
  const keys = Array.isArray(chosen)
    ? chosen.filter((key): key is string => typeof key === 'string' && Object.hasOwn(tiles, key))
    : Object.keys(tiles)
  // Whoever hides the way into the administration must still find it.
  if (role === 'admin' && !keys.includes('extra')) keys.push('extra')
  const row = keys.flatMap(key => tiles[key] ?? [])
  return row.length
    ? html`
        <nav class="tiles">${row}</nav>
      `
    : undefined
}

/** Opens the store on its shelf of services. */
function openServicesShelf(): void {
  S.storeSectionNext = 'services'
  switchTab('store')
}

interface ShopInfo {
  banner?: State['announce']
  guide_steps?: State['guideSteps']
  tutorials?: State['tutorials']
  reseller_perks?: string[]
}

async function readShopInfo(): Promise<void> {
  const { d: info } = await cachedGet<ShopInfo>('/shop/info')
  keepAnnouncement(info.banner)
  if (info.guide_steps?.length) S.guideSteps = info.guide_steps
  S.tutorials = info.tutorials ?? {}
  S.resellerPerks = info.reseller_perks ?? []
}
