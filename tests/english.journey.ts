import { readdirSync, readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import type { App } from '../src/core/app'
import type { S } from '../src/core/state'
import { expect, WHOLE_BROWSER, test } from './helpers/journey'
import { installApp, push } from './helpers/worker'

declare const vesk: {
  app: App
  S: typeof S
  switchTab(tab: string): void
  enterChatArea(): void
  closeTopLayer(): boolean
  changelogPopup(): void
}

const plain = (text: string): string =>
  text
    .replace(/[\u200C\u2068\u2069]|\*\*|__/g, '')
    .replace(/(\s|\\n)+/g, ' ')
    .trim()
/** What the people of the demo world have written, and what they and their goods are called. */
const world = plain(
  ['server/chats/stickers.ts', ...readdirSync('server/world').map(file => `server/world/${file}`)]
    .filter(file => file.endsWith('.ts'))
    .map(file => readFileSync(file, 'utf8'))
    .join(' '),
)

interface Seen {
  text: string
  people: boolean
}

/** Every Persian text on the page, and the app's own words that are cut off or reach over the edge. */
const look = (page: Page): Promise<{ persian: Seen[]; cut: string[] }> =>
  page.evaluate(() => {
    const OWN = '[translate], bdi, [dir="auto"], textarea, .avatar, .letter'
    const persian: Seen[] = []
    const cut: string[] = []
    const letters = /[\u0620-\u064A\u067E-\u06D3]/
    const shown = (element: Element): boolean =>
      element.checkVisibility({ visibilityProperty: true }) && element.getBoundingClientRect().width > 1
    const scrolls = (element: Element | null): boolean =>
      !!element &&
      ((/auto|scroll/.test(getComputedStyle(element).overflowX) && element.scrollWidth > element.clientWidth) ||
        scrolls(element.parentElement))
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
    while (texts.nextNode()) {
      const text = texts.currentNode as Text
      const holder = text.parentElement!
      if (!text.data.trim() || !shown(holder)) continue
      const own = holder.closest(OWN)
      const people = !!own && own.getAttribute('translate') !== 'yes'
      if (letters.test(text.data)) persian.push({ text: text.data, people })
      if (people || !/\p{L}/u.test(text.data) || holder.closest('select, svg, .spoken')) continue
      const range = document.createRange()
      range.selectNodeContents(text)
      const { left, right, width } = range.getBoundingClientRect()
      const ends = getComputedStyle(holder).overflowX !== 'visible' && holder.scrollWidth > holder.clientWidth + 1
      if (width && (ends || left < -1 || right > innerWidth + 1) && !scrolls(holder)) cut.push(text.data.trim())
    }
    for (const name of ['placeholder', 'title', 'aria-label', 'alt']) {
      for (const element of document.querySelectorAll(`[${name}]`)) {
        // After the app's own word some name a message, in its writer's words.
        const text = element.getAttribute(name)!.replace(element.matches('[data-act]') ? / — .*/s : '', '')
        if (letters.test(text) && shown(element)) persian.push({ text, people: false })
      }
    }
    return { persian, cut }
  })

/** Both languages stand in the choice between them. */
const MEANT = ['زبان / Language', 'فارسی']

class Walk {
  readonly faults = new Set<string>()
  private readonly seen = new Set<string>()
  private names: string[] = []

  constructor(private readonly page: Page) {}

  async learnNames(): Promise<void> {
    this.names = await this.page.evaluate(() =>
      [vesk.S.me!.display_name, ...vesk.S.chats.map(({ title }) => title)].filter(Boolean),
    )
  }

  /** Goes to a place, then presses one thing after the other, and looks at each screen once. */
  async to(place: string, ...presses: string[]): Promise<void> {
    const { page } = this
    await page.evaluate(async place => {
      for (let layer = 0; layer < 9 && vesk.closeTopLayer(); layer++);
      const [kind, what] = place.split(' ') as ['tab' | 'chat' | 'open', string]
      if (kind === 'tab') vesk.switchTab(what)
      if (kind === 'chat') {
        vesk.enterChatArea()
        await vesk.app.openChat(vesk.S.chats.find(({ type }) => type === what)!.id)
      }
      if (kind === 'open') void (vesk.app as unknown as Record<string, () => unknown>)[what]!()
    }, place)
    await this.check(place)
    const way = [place]
    for (const press of presses) {
      const [, event = 'click', selector = ''] = /^(?:(contextmenu) )?(.*)$/.exec(press)!
      way.push(press)
      await page
        .locator(selector)
        .first()
        .dispatchEvent(event, { timeout: 3000 })
        .catch(() => this.faults.add(`${way.join(' › ')}: isn't there`))
      await this.check(way.join(' › '))
    }
  }

  private async check(where: string): Promise<void> {
    if (this.seen.has(where)) return
    this.seen.add(where)
    // What still loads has no words yet.
    await this.page
      .waitForFunction(() => !document.querySelector('#mainView .skeleton, .sheet .skeleton'), undefined, {
        timeout: 1000,
      })
      .catch(() => {
        /* it has one that stays */
      })
    await this.page.waitForTimeout(130)
    let seen = await look(this.page)
    if (seen.cut.length) {
      // What still slides in is over the edge.
      await this.page.waitForTimeout(500)
      seen = await look(this.page)
    }
    const { persian, cut } = seen
    for (const { text, people } of persian) {
      // Names stand inside the app's sentences too, and what the staff has written stands alone.
      const left = this.names.reduce((rest, name) => rest.replaceAll(name, ''), text)
      const known = people
        ? world.includes(plain(text).replace(/[:…]$/, ''))
        : !/[\u0620-\u064A\u067E-\u06D3]/.test(left) ||
          world.includes(text.length > 12 ? plain(text) : `'${plain(text)}'`)
      if (!known && !MEANT.includes(text)) this.faults.add(`${where}: Persian: ${plain(text).slice(0, 100)}`)
    }
    for (const text of cut) this.faults.add(`${where}: cut off: ${text.slice(0, 100)}`)
  }
}

async function signedIn(page: Page, username: string): Promise<Walk> {
  await page.addInitScript(() => {
    localStorage.setItem('contacts_synced', '1')
    localStorage.setItem('lang', 'en')
  })
  await page.goto('/')
  const walk = new Walk(page)
  await page.locator('.home').waitFor()
  await page.evaluate(() => vesk.app.authSheet('account', undefined, 'login'))
  await page.getByLabel('Username').fill(username)
  await page.getByLabel('Password', { exact: true }).fill('vesk-demo')
  await page.getByRole('button', { name: 'Log in', exact: true }).last().click()
  await page.waitForFunction(() => vesk.S.e2eeReady && vesk.S.chats.length)
  await walk.learnNames()
  return walk
}

test.describe.configure({ mode: 'parallel' })
test.use({ viewport: { width: 360, height: 740 }, locale: 'en-US' })

test.use(WHOLE_BROWSER)

test('shop and settings speak English, and nothing is cut off', async ({ page }) => {
  const walk = await signedIn(page, 'sara')
  for (const tab of ['home', 'store', 'myconfigs', 'wallet', 'support', 'download', 'reseller', 'guide', 'profile'])
    await walk.to(`tab ${tab}`)
  await walk.to('tab home', '.service-pill')
  await walk.to(
    'tab home',
    '[data-renew], .quota .buttons .button:last-child',
    '[data-add]',
    '[data-back]',
    '[data-switch]',
  )
  await walk.to('tab store', '.plan:nth-of-type(2)')
  await walk.to('tab store', '.store-tabs > :last-child, [data-shelf="services"]', '.svc')
  await walk.to('tab myconfigs', '[data-open]', '[data-do="qr"]')
  await walk.to('tab wallet', '[data-do="topup"]', '[data-rial]', '[data-next]')
  await walk.to('tab support', '[data-do="ticket"], .buttons .button')
  await walk.to('tab support', '.buttons .button:last-child')
  for (const sheet of [
    'referralSheet',
    'clientAppsSheet',
    'connectAppsSheet',
    'connectGuideSheet',
    'resellerRequestSheet',
    'openProPage',
    'openProGift',
    'myServiceOrdersSheet',
    'accountsSheet',
    'openEditProfile',
    'recoveryCodeSheet',
    'wallpaperSheet',
    'mirrorSheet',
    'vpnErrorSheet',
  ])
    await walk.to(`open ${sheet}`)
  for (const row of [1, 3, 5, 6, 9, 10, 11, 12]) await walk.to('tab profile', `[data-do="row:${row}"]`)
  expect([...walk.faults]).toEqual([])
})

test('chats, calls and stories speak English, and leave people their words', async ({ page }) => {
  const walk = await signedIn(page, 'sara')
  await walk.to('tab chat', 'contextmenu [data-chat]')
  await walk.to('tab chat', '#newChat, .fab', '[data-new="group"]')
  await walk.to('tab chat', '#newChat, .fab', '[data-new="contacts"]')
  await walk.to('tab chat', '[data-story]:not(#myStory) .story-tap, .story:nth-of-type(2)')
  await walk.to('chat private', '#attachBtn')
  for (const tile of [3, 4, 5, 6]) await walk.to('chat private', '#attachBtn', `.attach > :nth-child(${tile})`)
  await walk.to('chat private', '#emojiBtn', '.em-bar .segment > :nth-child(2)', '.em-bar .segment > :nth-child(3)')
  await walk.to('chat private', '#chMore', '.ctx-row')
  await walk.to('chat private', '#chInfo')
  await walk.to('chat private', 'contextmenu .msg.me .bubble')
  await walk.to('chat private', 'contextmenu .msg.other .bubble')
  await walk.to('chat group', '#chMore')
  await walk.to('chat group', '#chInfo', '[data-do="cpEdit"], #cpEdit')
  await walk.to('chat channel', '#chMore')
  await walk.to('chat channel', '#chInfo')
  await walk.to('chat private', '#chCall', '#cMin')
  expect([...walk.faults]).toEqual([])
})

test('the choice of language outlasts restarts, also without a network, and the notices follow it', async ({
  page,
  server,
}) => {
  await page.addInitScript(() => localStorage.setItem('contacts_synced', '1'))
  await page.request.post('/api/login', { data: { username: 'reza', password: 'vesk-demo' } })
  await installApp(page)
  const choose = async (language: string): Promise<void> => {
    await page.evaluate(() => vesk.switchTab('profile'))
    await page.getByRole('button', { name: 'زبان / Language' }).click()
    // A menu doesn't take the second tap of a double one.
    await page.waitForTimeout(500)
    await page.getByRole('menuitem', { name: language }).click()
  }
  const notice = async (): Promise<string | undefined> => {
    await push(page, { title: 'گفتگو', body: '📷 عکس', chat_id: 12 })
    return page.evaluate(async () => {
      const [shown] = await (await navigator.serviceWorker.ready).getNotifications()
      return `${shown?.title}: ${shown?.body}`
    })
  }
  await choose('English')
  await expect(page.locator('html[lang="en"][dir="ltr"] #nav')).toContainText('Settings')
  await expect.poll(notice).toBe('گفتگو: 📷 Photo')

  await server.down()
  await page.reload()
  await expect(page.locator('#nav')).toContainText('Settings')
  await server.up()
  await choose('فارسی')
  await expect(page.locator('html[lang="fa"][dir="rtl"] #nav')).toContainText('تنظیمات')
  await expect.poll(notice).toBe('گفتگو: 📷 عکس')
  expect(await page.evaluate(() => caches.has('vesk-english'))).toBe(false)
})
