// One walk through everything that opens, on a small phone whose edges are curved: it looks for words that nobody can read.
import { readdirSync, readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { mintIdentity } from '../src/accounts/keys/identity-key'
import type { Chat } from '../src/chats/types'
import type { App } from '../src/core/app'
import type { S } from '../src/core/state'
import { LAUNCH_ARGS } from './helpers/chromium'
import { expect, WHOLE_BROWSER, test } from './helpers/journey'
import { signUp } from './helpers/people'

declare const before: string
declare const vesk: {
  app: App
  S: typeof S
  switchTab(tab: string): void
  enterChatArea(): void
  closeTopLayer(): boolean
}

/** An iPhone's clock above, its line below. */
const EDGES = { top: 47, bottom: 34 }
const PLACE = /^(tab|chat|open|console|invited|shared) (\S+)$/
/** Each way begins at a place and presses one thing after the other, or writes into it (`field = words`); `each` takes all of them in turn. */
const WAYS = {
  'the shop': `
    tab home › [data-do="services"]
    tab home › [data-do="tap"] › [data-get]
    tab home › [data-do="renew"] › [data-add]
    tab home › [data-do="renew"] › [data-switch] › [data-plan]
    tab store › [data-shelf="national"]
    tab store › [data-plan]
    tab store › [data-shelf="services"] › each [data-card], [data-ask]
    open myServiceOrdersSheet › each [data-order]
    tab myconfigs › each [data-guide], [data-apps], [data-filter="expired"]
    tab myconfigs › [data-open] › each .panel-rows [data-do], [data-do="qr"], [data-do="connect"], [data-do="toggle"]
    tab myconfigs › [data-open] › [data-do="invoice"] › [data-share]
    tab wallet › [data-do="topup"] › [data-rial] › [data-next]
    tab wallet › [data-do="topup"] › [data-close] › [data-yes] › [data-coin="TON"] › [data-rial] › [data-next] › [data-unseen]
    tab wallet › [data-do="topup"] › [data-close] › [data-yes]
    tab wallet › [data-do="invite"] › [data-do="chat"]
    tab support › each [data-do], [data-ticket]
    tab support › [data-ticket] › [data-close-ticket]
    tab guide
    tab download › each [data-platform]
    tab download › [data-platform="android"] › [data-do="help"]
    tab download › [data-platform="ios"] › [data-do="ios"]
    tab reseller
  `,
  'settings and what is paid for': `
    tab profile › each [data-do^="row:"], [data-do="edit"], [data-do="qr"], [data-do="themes"], .pro-chip, .highlight
    open resellerRequestSheet
    open connectAppsSheet
    open connectGuideSheet
    open vpnErrorSheet
    open openProPage › each .door
    open openProGift › [data-known]
    open mirrorSheet
    open unlockSheet
    open copySheet
    open accountsSheet
    open renderAuth › each .recovery [data-tab]
    open mediaPermSheet
    tab profile › [data-do]:has([href="#i-lock"]) › #newCode = 1234 › #newCodeAgain = 1234 › .sheet .main
    tab profile › [data-do]:has([href="#i-lock"]) › [data-now]
  `,
  'a chat of two': `
    chat private › #attachBtn › each .attach > :nth-child(n+3)
    chat private › #attachBtn › [data-at="5"] › .sheet textarea = سلام › .sheet-go
    chat private › #schedBar
    chat private › #emojiBtn › each [data-mode="stickers"], [data-mode="gifs"]
    chat private › #emojiBtn › [data-mode="stickers"] › [data-packs]
    chat private › .sticker-picture
    chat private › .media-open
    chat private › contextmenu .msg.me .bubble › each .ctx-row
    chat private › contextmenu .msg.other .bubble › each .ctx-row
    chat private › #chMore › each .ctx-row:nth-of-type(n+2)
  `,
  'the list of chats, groups and pages about people': `
    tab chat › contextmenu [data-chat] › each .ctx-row:nth-of-type(2), .ctx-row:last-of-type
    tab chat › .fab › each [data-new]
    tab chat › .fab › [data-new="contacts"] › [data-add]
    chat private › #chInfo › each .pf-action:not(#pfCall, #pfVideo), .row[id]
    chat group › #chMore › each .ctx-row
    chat group › contextmenu .msg.me .bubble › each .ctx-row
    chat group › contextmenu [data-rx]
    chat group › .pin-list
    chat group › #chInfo › each #cpEdit, .pf-action, .row[id], [data-member]
    chat group › #chInfo › #cpSettings › [data-revoke]
    chat channel › #chMore
    chat channel › #chInfo › each .pf-action, .row[id]
  `,
  'what others send': `
    invited group
    invited channel
    invited secret › [data-yes]
    chat secret › #chMore › each .ctx-row:nth-of-type(n+2)
    shared /icons/icon-192.png › .sheet [data-chat]:nth-child(3) › [data-edit]
    shared /icons/icon-192.png,/gifs/fire-flicker.svg › .sheet [data-chat]:nth-child(3) › [data-drop]
    shared /ota.json › .sheet [data-chat]:nth-child(3) › [data-cancel]
  `,
  'stories and calls': `
    tab chat › [data-story-of] › [data-do="more"] › each .ctx-row
    tab chat › contextmenu [data-story-of]
    tab chat › contextmenu #myStory .story-tap › .ctx-row
    tab chat › #myStory .story-tap › each [data-do="views"], [data-do="more"]
    open openStoryCreator › #sxSticker › each [data-kind]
    open openStoryCreator › each #sxText, #sxPen
    chat private › #chCall › #cMin
  `,
}

/** A reseller has no open question to support either, and finds its subjects there. */
const RESELLER_WAYS = {
  'what resellers buy and sell': `
    tab reseller › [data-do="bulk"] › [data-kind="national"]
    tab support › each [data-topic]
  `,
}

/** The console speaks Persian only. */
const STAFF_WAYS = {
  'the money in the console': `
    console dash › [data-online]
    console dash › #admQ = سارا › [data-uid] › [data-adm-x]
    console finance › each .tile
    console finance › #aTopups › each .adm-queue:last-child .button, #tuTabs [data-k="approved"]
    console finance › #aTopups › #tuTabs [data-k="rejected"] › [data-receipt]
    console finance › #aPay › #payCard = 6037991100000000 › .adm-primary › [data-no] › [data-adm-x]
    console finance › #aCrypto › #cuTON = UQ-EXAMPLE › .adm-primary
    console finance › #aDiscounts › .adm-primary
    console finance › #aDiscounts › [data-edit] › [data-delete]
    console finance › #aRefund › #rfFind = 1 › .adm-primary:enabled › [data-no]
    console finance › #aAnalytics › [data-all-time]
  `,
  'the shelves in the console': `
    console services › each .tile
    console services › #aPlans › each .adm-primary, [data-pricing]
    console services › #aPlans › [data-edit] › each [data-copy], [data-delete]
    console services › #aPanels › each .adm-primary, [data-test]
    console services › #aPanels › [data-edit] › [data-delete]
    console services › #aSvcCards › each .adm-primary, [data-settings], [data-card="abroad"] [data-edit]
    console services › #aSvcCards › [data-card="appcard"] [data-edit] › each [data-whole], [data-add="4"], [data-new-option], [data-delete]
    console services › #aSvcCards › [data-card="appcard"] [data-edit] › [data-option] [data-edit] › [data-delete]
    console services › #aSvcCards › [data-card="appcard"] [data-edit] › [data-option] [data-edit] › [data-codes] › [data-clear]
    console services › #aSvcOrders › each .sheet [data-tab], [data-status="quote_wait"] [data-deed], [data-status="progress"] [data-deed]
    console services › #aSvcOrders › [data-tab="done"] › each [data-order]:last-child [data-deed]
    console services › #aProSubs › each #psTab [data-k]
    console services › #aPro › [data-reset]
  `,
  'the people in the console': `
    console users › [data-choose] › [data-all] › .adm-selbar [data-act] › each .sheet [data-deed]
    console users › .adm-user:has-text("@alex") › each [data-limit], [data-deed]
    console users › .adm-user:has-text("@alex") › each #uTabs [data-k]
    console users › .adm-user:has-text("@alex") › [data-deed="wallet"] › #awAmt = 50000 › .adm-primary
    console users › .adm-user:has-text("@alex") › [data-deed="more"] › each .adm-more > :not(:has-text("مسدود"))
    console users › .adm-user:has-text("@reseller") › [data-deed="more"] › each .adm-more > :has-text("نمایند")
    console users › .adm-user:has-text("@sara") › #uTabs [data-k="svc"] › [data-open] › each .adm-deeds > :not([data-deed="toggle"]), [data-qr]
    console users › .adm-user:has-text("@sara") › #uTabs [data-k="act"] › [data-full-log]
    console users › #aTickets › [data-ticket] › [data-close-ticket]
    console users › #aReports › each .adm-queue:last-child .no
    console users › #aResReq › each [data-deed]
    console users › #admUserFilt [data-k="deleted"] › [data-purge]
  `,
  'the words and machines in the console': `
    console content › each .tile
    console content › #aBroadcast › #bcAud [data-k="channel"]
    console content › #aBroadcast › #bcB = سلام › .adm-primary
    console content › #aBanner › #bnText = سلام › .adm-primary
    console content › #aVersion › #vsMin = 9.0.0 › .adm-primary
    console content › #aStoryAll › .ctx-row + .ctx-row
    console content › #aHelp › each #hpFaq [data-ls-add], #hpPerks [data-ls-add]
    console content › #aApps › [data-ls-add]
    console system › each .tile
    console system › #aRecovery › each [data-deed]
    console system › #aTunnel › each #tnAuto, article:first-child [data-delete]
    console system › #aTunnel › [data-tp]
    console system › #aMaint › #mtAll › .adm-primary
    console system › #aStickers › [data-edit] › [data-delete]
  `,
}

const plain = (text: string): string =>
  text
    .replace(/[\u200C\u2068\u2069]|\*\*|__/g, '')
    .replace(/(\s|\\n)+/g, ' ')
    .trim()
/** What the people of the demo world have written, and what they and their goods are called. */
const world = plain(
  [
    'server/chats/stickers.ts',
    'server/shop/share-links.ts',
    ...readdirSync('server/world').map(file => `server/world/${file}`),
  ]
    .filter(file => file.endsWith('.ts'))
    .map(file => readFileSync(file, 'utf8'))
    .join(' '),
)
/** Both languages stand in the choice between them. */
const MEANT = ['زبان / Language', 'فارسی']
const PERSIAN = /[\u0620-\u064A\u067E-\u06D3]/

const PATIENCE_MS = 5000

interface Seen {
  /** Persian texts, and whether they are people's own. */
  persian: { text: string; people: boolean }[]
  faults: string[]
}

/** Every text on the screen in front, scrolled into view where a reader would scroll for it. */
const look = (page: Page): Promise<Seen> =>
  page.evaluate(edges => {
    const OWN = '[translate], bdi, [dir="auto"], textarea, .avatar, .letter'
    /** The search takes the place of a chat's header, and whoever scrolls sees for a moment which day it is. */
    const MEANT_ABOVE = '.head-cover, .day-pill'
    /** In a call's bar the name comes first. */
    const GIVES_WAY = '#pipTimer'
    const letters = /[\u0620-\u064A\u067E-\u06D3]/
    const persian: Seen['persian'] = []
    const faults = new Set<string>()
    const rolled = new Map<Element, [number, number]>()
    const shown = (element: Element): boolean =>
      element.checkVisibility({ visibilityProperty: true, opacityProperty: true }) &&
      element.getBoundingClientRect().width > 1
    const layerOf = (element: Element): Element | null => element.closest('.sheet, body > *')
    const around = (element: Element): Element[] =>
      element.parentElement ? [element, ...around(element.parentElement)] : [element]
    const rolls = (element: Element, way: 'X' | 'Y'): boolean =>
      /auto|scroll/.test(getComputedStyle(element)[`overflow${way}`]) &&
      (way === 'X' ? element.scrollWidth > element.clientWidth + 1 : element.scrollHeight > element.clientHeight + 1)
    /** A row that is meant to be pushed; a page or a sheet isn't. */
    const isStrip = (element: Element): boolean =>
      rolls(element, 'X') && !rolls(element, 'Y') && element.clientHeight < 240
    const nameOf = (element: Element): string => element.id || element.getAttribute('class') || element.tagName
    const isSolid = (element: Element): boolean => {
      const { backgroundColor, backgroundImage, opacity } = getComputedStyle(element)
      const [, , , alpha = 1] = backgroundColor.match(/[\d.]+/g)!.map(Number)
      const paints = alpha > 0.5 || backgroundImage !== 'none' || element.matches('img, video, canvas')
      return paints && Number(opacity) > 0.5
    }
    const hides = (element: Element): boolean => getComputedStyle(element).overflowY !== 'visible'
    for (const fold of document.querySelectorAll('details')) fold.open = true

    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
    while (texts.nextNode()) {
      const text = texts.currentNode as Text
      const holder = text.parentElement!
      if (!text.data.trim() || !shown(holder)) continue
      const own = holder.closest(OWN)
      const people = !!own && own.getAttribute('translate') !== 'yes'
      if (letters.test(text.data)) persian.push({ text: text.data, people })
      if (!/[\p{L}\p{N}]/u.test(text.data) || holder.closest('select, svg, .spoken, .avatar, .letter, .day-pill'))
        continue
      const range = document.createRange()
      range.selectNodeContents(text)
      const outer = around(holder)
      const words = text.data.trim().replace(/\s+/g, ' ').slice(0, 80)
      const { left, right, width } = range.getBoundingClientRect()
      if (!width) continue
      const strip = outer.some(isStrip)
      const ends = getComputedStyle(holder).overflowX !== 'visible' && holder.scrollWidth > holder.clientWidth + 1
      // Of a long code one sees the beginning.
      if (
        !people &&
        !strip &&
        !holder.closest(GIVES_WAY) &&
        !/^\w{24,}$/.test(words) &&
        (ends || left < -1 || right > innerWidth + 1)
      )
        faults.add(`cut off: ${words}`)

      const middle = (): [number, number] => {
        // People's long names and words end where their place does.
        const place = outer.find(hides)
        const box = place && !rolls(place, 'X') ? place.getBoundingClientRect() : { left: -Infinity, right: Infinity }
        const lines = [...range.getClientRects()].filter(line => line.left < box.right - 1 && line.right > box.left + 1)
        const { left, right, top, height } = lines[people ? 0 : lines.length >> 1] ?? range.getBoundingClientRect()
        return [(Math.max(left, box.left) + Math.min(right, box.right)) / 2, top + height / 2]
      }
      /** What keeps it from being read. */
      const inTheWay = (): string => {
        const [x, y] = middle()
        const found = document.elementsFromPoint(x, y)
        if (found[0] && layerOf(found[0]) !== layerOf(holder)) return ''
        if (!found[0] || y < edges.top || y > innerHeight - edges.bottom) return 'the edge of the screen'
        const end = outer.slice(1).find(one => {
          const { top, bottom } = one.getBoundingClientRect()
          return hides(one) && (y < top || y > bottom)
        })
        if (end) return `the end of ${nameOf(end)}`
        // What no finger reaches isn't found.
        if (getComputedStyle(holder).pointerEvents === 'none') return ''
        const above = found.slice(
          0,
          found.findIndex(one => one.contains(holder) || holder.contains(one)),
        )
        const cover = above.find(one => !one.closest(MEANT_ABOVE) && isSolid(one))
        return cover ? nameOf(cover) : ''
      }
      if (!inTheWay()) continue
      for (const roller of outer) {
        if (!rolls(roller, 'X') && !rolls(roller, 'Y')) continue
        if (!rolled.has(roller)) rolled.set(roller, [roller.scrollLeft, roller.scrollTop])
        const box = roller.getBoundingClientRect()
        const [x, y] = middle()
        roller.scrollBy({ left: x - box.left - box.width / 2, top: y - box.top - box.height / 2, behavior: 'instant' })
      }
      const way = inTheWay()
      if (way) faults.add(`covered by ${way}: ${words}`)
    }
    for (const [roller, [left, top]] of rolled) roller.scrollTo({ left, top, behavior: 'instant' })
    for (const element of document.querySelectorAll('body, body *')) {
      if (rolls(element, 'X') && !isStrip(element) && shown(element))
        faults.add(`can be pushed sideways: ${nameOf(element)}`)
    }
    if (document.documentElement.scrollWidth > innerWidth) faults.add('the page can be pushed sideways')
    for (const name of ['placeholder', 'title', 'aria-label', 'alt']) {
      for (const element of document.querySelectorAll(`[${name}]`)) {
        // After the app's own word some name a message, in its writer's words.
        const text = element.getAttribute(name)!.replace(element.matches('[data-act]') ? / — .*/s : '', '')
        if (letters.test(text) && shown(element)) persian.push({ text, people: false })
      }
    }
    return { persian, faults: [...faults] }
  }, EDGES)

/** Until nothing has changed for a moment, nor loads any more. */
const settled = (page: Page): Promise<void> =>
  page.evaluate(
    () =>
      new Promise<void>(resolve => {
        const QUIET_MS = 90
        const PATIENCE_MS = 1500
        let quiet = 0
        const end = (): void => {
          changes.disconnect()
          clearTimeout(quiet)
          clearTimeout(last)
          resolve()
        }
        const wait = (): void => {
          clearTimeout(quiet)
          quiet = window.setTimeout(
            () => (document.querySelector('#mainView .skeleton, .sheet .skeleton') ? wait() : end()),
            QUIET_MS,
          )
        }
        const changes = new MutationObserver(wait)
        changes.observe(document.body, { childList: true, subtree: true })
        const last = setTimeout(end, PATIENCE_MS)
        wait()
      }),
  )

/** So `signUp` calls everybody. */
const NEWCOMER = 'مهمان'

/** Somebody new asks for a secret chat, whose keys no demo world could bring, or into a group or channel by its link. */
async function invite(page: Page, into: string): Promise<void> {
  const context = await page
    .context()
    .browser()!
    .newContext({ baseURL: new URL(page.url()).origin })
  await signUp(context)
  if (into === 'secret') {
    const { pub } = await mintIdentity()
    const peer_id = await page.evaluate(() => vesk.S.me!.id)
    await context.request.post('/api/secret/create', { data: { peer_id, pub } })
  } else {
    const answer = await context.request.post('/api/chats', { data: { type: into, title: 'Hikers' } })
    const { chat } = (await answer.json()) as { chat: { invite_code: string } }
    await page.evaluate(code => {
      location.hash = `join=${code}`
    }, chat.invite_code)
  }
  await context.close()
  await page.locator('.sheet').waitFor()
}

/** Another app hands over these files. */
async function share(page: Page, files: string[]): Promise<void> {
  await page.evaluate(async files => {
    const cache = await caches.open('vesk-share')
    for (const [at, file] of files.entries()) await cache.put(`/__share/${at}`, await fetch(file))
    await cache.put('/__share/meta', new Response(JSON.stringify({ n: files.length })))
    history.replaceState(history.state, '', '?share=1')
    dispatchEvent(new Event('vesk:share'))
  }, files)
  await page.locator('.sheet').waitFor()
}

class Walk {
  readonly faults = new Set<string>()
  private readonly seen = new Set<string>()
  private names: string[] = []

  constructor(
    private readonly page: Page,
    private readonly english: boolean,
  ) {}

  async learnNames(): Promise<void> {
    const known = await this.page.evaluate(() =>
      [vesk.S.me!.display_name, ...vesk.S.chats.map(({ title }) => title)].filter(Boolean),
    )
    this.names = [NEWCOMER, ...known]
  }

  async take(ways: string): Promise<void> {
    for (const way of ways.trim().split('\n')) {
      const steps = way.trim().split(' › ')
      const last = steps.pop()!
      if (!last.startsWith('each ')) {
        await this.go([...steps, last])
        continue
      }
      await this.go(steps)
      const [, event = '', each = ''] = /^each (contextmenu )?(.*)$/.exec(last)!
      const found = this.page.locator(each)
      await found
        .first()
        .waitFor({ state: 'attached', timeout: PATIENCE_MS })
        .catch(() => {
          /* told below */
        })
      const all = await found.count()
      if (!all) this.faults.add(`${way.trim()}: isn't there`)
      for (let at = 0; at < all; at++) await this.go([...steps, `${event}${each} >> nth=${at}`])
    }
  }

  private async go(way: string[]): Promise<void> {
    // What has come late, such as a chat that was made only now, may have closed it.
    const end = (await this.follow(way)) && (await this.follow(way))
    if (end) this.faults.add(`${end}: opens nothing`)
  }

  /** Gives the press that opened nothing. */
  private async follow([place, ...presses]: string[]): Promise<string | undefined> {
    const { page } = this
    const [, kind, what] = PLACE.exec(place!)!
    await page.evaluate(
      async ([kind, what]) => {
        // A form that was changed would ask first.
        document.querySelector('.sheet-overlay')?.remove()
        for (let layer = 0; layer < 9 && vesk.closeTopLayer(); layer++);
        if (kind === 'tab') vesk.switchTab(what!)
        if (kind === 'console') {
          vesk.S.adminSeg = what!
          vesk.switchTab('admin')
        }
        if (kind === 'chat') {
          vesk.enterChatArea()
          const isThere = (chat: Chat): boolean => what === (vesk.app.isSecretChat(chat) ? 'secret' : chat.type)
          await vesk.app.openChat(vesk.S.chats.find(isThere)!.id)
        }
        if (kind === 'open') void (vesk.app as unknown as Record<string, () => unknown>)[what!]!()
      },
      [kind, what],
    )
    if (kind === 'invited') await invite(page, what!)
    if (kind === 'shared') await share(page, what!.split(','))
    await this.check(place!)
    let way = place!
    for (const press of presses) {
      const [, event = 'click', selector = '', words] = /^(?:(contextmenu) )?(.*?)(?: = (.*))?$/.exec(press)!
      way += ` › ${press}`
      const target = page.locator(selector).first()
      try {
        // The console, for one, remembers which of its parts was open.
        if ((await target.getAttribute('aria-selected', { timeout: PATIENCE_MS })) === 'true') continue
        if (words) {
          await target.fill(words)
          continue
        }
        await page.evaluate(() =>
          Object.assign(globalThis, { before: new XMLSerializer().serializeToString(document.body) }),
        )
        await target.dispatchEvent(event, { clientX: 180, clientY: 300 })
        await page.waitForFunction(() => new XMLSerializer().serializeToString(document.body) !== before, undefined, {
          timeout: PATIENCE_MS,
        })
      } catch {
        return way
      }
      await this.check(way)
    }
    return undefined
  }
  async check(where: string): Promise<void> {
    await settled(this.page)
    if (this.seen.has(where)) return
    this.seen.add(where)
    let faults = await this.look()
    // What still comes may be on its way.
    for (let tries = 0; faults.length && tries < 4; tries++) {
      await this.page.waitForTimeout(250)
      faults = await this.look()
    }
    for (const fault of faults) this.faults.add(`${where}: ${fault}`)
  }

  private async look(): Promise<string[]> {
    const { persian, faults } = await look(this.page)
    if (!this.english) return faults
    const strange = persian.filter(({ text, people }) => {
      // Names stand inside the app's sentences too, and what the staff has written stands alone.
      const left = this.names.reduce((rest, name) => rest.replaceAll(name, ''), text)
      const known = people
        ? world.includes(plain(text).replace(/[:…]$/, ''))
        : !PERSIAN.test(left) || world.includes(text.length > 12 ? plain(text) : `'${plain(text)}'`)
      return !known && !MEANT.includes(text)
    })
    return [...faults, ...strange.map(({ text }) => `Persian: ${plain(text).slice(0, 100)}`)]
  }
}

async function signedIn(page: Page, username: string, language: string): Promise<Walk> {
  const tools = await page.context().newCDPSession(page)
  await tools.send('Emulation.setSafeAreaInsetsOverride', { insets: EDGES })
  await page.addInitScript(language => {
    localStorage.setItem('contacts_synced', '1')
    localStorage.setItem('lang', language)
  }, language)
  await page.goto('/')
  await page.locator('.home').waitFor()
  await page.waitForFunction(() => 'vesk' in globalThis)
  const edge = await page.evaluate(() => {
    const probe = document.body.appendChild(document.createElement('i'))
    probe.style.cssText = 'position: fixed; height: env(safe-area-inset-bottom)'
    const { height } = probe.getBoundingClientRect()
    probe.remove()
    return height
  })
  expect(edge).toBe(EDGES.bottom)

  const walk = new Walk(page, language === 'en')
  await walk.take('open authSheet › [data-terms]')
  await page.evaluate(() => {
    for (let layer = 0; layer < 9 && vesk.closeTopLayer(); layer++);
    vesk.app.authSheet('account', undefined, 'login')
  })
  await walk.check('login')
  await page.locator('#a3_user').fill(username)
  await page.locator('.auth-overlay [name="password"]').fill('vesk-demo')
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => vesk.S.e2eeReady && vesk.S.chats.length)
  await walk.learnNames()
  return walk
}

test.describe.configure({ mode: 'parallel' })
test.use({
  viewport: { width: 360, height: 740 },
  contextOptions: { reducedMotion: 'reduce' },
  // A browser that no other journey has brings a server of its own: what is pressed here changes nothing for them.
  launchOptions: { ...WHOLE_BROWSER.launchOptions, args: [...LAUNCH_ARGS, '--mute-audio'] },
})

for (const language of ['fa', 'en']) {
  for (const [name, ways] of Object.entries({ ...WAYS, ...RESELLER_WAYS, ...(language === 'fa' && STAFF_WAYS) })) {
    test(`${name} can be read to the last word (${language})`, async ({ page }) => {
      const who = name in STAFF_WAYS ? 'admin' : name in RESELLER_WAYS ? 'reseller' : 'sara'
      const walk = await signedIn(page, who, language)
      await walk.take(ways)
      expect([...walk.faults]).toEqual([])
    })
  }
}
