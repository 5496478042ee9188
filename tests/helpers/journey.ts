// What every journey stands on: `test` with a server of its own, which is up again whenever a journey begins.
import { test as base, type Browser, type Locator, type Page } from '@playwright/test'
import { CHROMIUM, LAUNCH_ARGS } from './chromium'
import { OwnServer } from './server'
import { DOUBLE_TAP_MS } from '../../src/core/pure/double-tap'
import { pause } from '../../src/core/pure/pause'

export { expect } from '@playwright/test'

/** People see what has come before they tap it, and tap at most once in this time; the app takes what comes sooner for a tap that was meant for something else. */
const SEEING_MS = DOUBLE_TAP_MS + 10

/** The quick browser says that they are forbidden, whatever a journey allows. */
function allowNotifications(browsers: Browser): void {
  const open = browsers.newContext
  browsers.newContext = async function (this: Browser, options) {
    const context = await open.call(this, options)
    if (options?.permissions?.includes('notifications') ?? true) {
      await context.addInitScript(() => {
        Object.defineProperty(Notification, 'permission', { get: () => 'granted' })
      })
    }
    return context
  }
}
/** For journeys that look at real notifications or record: `test.use(WHOLE_BROWSER)`. */
export const WHOLE_BROWSER = { launchOptions: { executablePath: CHROMIUM, args: LAUNCH_ARGS } }

/** A loaded page isn't the app yet, and nobody taps before something is there. Some starts have something in their way. */
const appOn = (page: Page): Promise<unknown> =>
  page
    .waitForFunction(
      () =>
        !document.querySelector('#app') ||
        ('vesk' in globalThis && document.querySelector('#app > :not(.opening):not(noscript)')),
      undefined,
      { timeout: 5000 },
    )
    .catch(() => undefined)

/** Nothing in this layer, which lies over the app, was tapped before. */
function isInNewLayer(node: Element): boolean {
  const layer = node.closest<Element & { seen?: true }>('body > :not(#app)')
  if (!layer || layer.seen) return false
  return (layer.seen = true)
}

export interface Servers {
  server: OwnServer
  /** It knows nothing that was thought of later. */
  plain: boolean
}

export const test = base.extend<{ serverUp: void }, Servers & { unhurried: void }>({
  unhurried: [
    async ({ browser, launchOptions }, use) => {
      const context = await browser.newContext()
      const page = await context.newPage()
      const pages = Object.getPrototypeOf(page) as Page
      const locators = Object.getPrototypeOf(page.locator('html')) as Locator
      await context.close()
      if (launchOptions.executablePath !== CHROMIUM) allowNotifications(Object.getPrototypeOf(browser) as Browser)
      const goto = pages.goto
      // A journey asks for the app's handles as soon as its page is there.
      pages.goto = async function (this: Page, address, options) {
        const answer = await goto.call(this, address, options)
        if (!options?.waitUntil) await appOn(this)
        return answer
      }
      const reload = pages.reload
      pages.reload = async function (this: Page, options) {
        const answer = await reload.call(this, options)
        await appOn(this)
        return answer
      }
      const tapped = new WeakMap<Page, number>()
      for (const way of ['click', 'tap', 'dblclick', 'check'] as const) {
        const tap = locators[way]
        locators[way] = async function (this: Locator, options) {
          const target = this.first()
          await target.waitFor({ state: 'attached', timeout: options?.timeout })
          const isNew = await target.evaluate(isInNewLayer).catch(() => false /* another page comes */)
          const early = isNew ? SEEING_MS : (tapped.get(this.page()) ?? 0) + SEEING_MS - Date.now()
          if (early > 0) await pause(early)
          await tap.call(this, options)
          tapped.set(this.page(), Date.now())
        }
      }
      await use()
    },
    { scope: 'worker', auto: true },
  ],

  plain: [false, { option: true, scope: 'worker' }],
  server: [
    async ({ plain }, use) => {
      const server = await OwnServer.start(process.env.OUT!, plain)
      await use(server)
      await server.end()
    },
    { scope: 'worker' },
  ],
  serverUp: [
    async ({ server, browser }, use) => {
      await server.up()
      await fetch(`${server.address}/_control/mishaps`, { method: 'DELETE' })
      await use()
      // People whom a journey brought in itself would stay, and slow down the next one.
      await Promise.all(browser.contexts().map(context => context.close()))
    },
    { auto: true },
  ],
  baseURL: async ({ server }, use) => {
    await use(server.address)
  },
})
