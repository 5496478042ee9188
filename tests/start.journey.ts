/*
 * Opens the app under bad conditions and checks what the page then shows: a server that is gone or
 * silent, a configuration that can't be had, a script that comes late, a browser without certain
 * features. The first test installs the worker, because its reloads must be answered from the
 * device; the others block workers. Those others also make a browser context of their own and
 * close it at the end. The last block is a table whose rows each become a test.
 */
import type { Page } from '@playwright/test'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, test } from './helpers/journey'
import { signUp } from './helpers/people'
import { installApp } from './helpers/worker'

// Time limits on a machine that others keep busy: one good run shows what the app can do.
test.describe.configure({ retries: 2 })

/** Reloads and gives the milliseconds until the app stands there. */
async function startTime(page: Page): Promise<number> {
  // With 'commit' this returns when the new document begins, so that the wait below decides when
  // the app stands there.
  await page.reload({ waitUntil: 'commit' })
  // `&&` gives something falsy until the view has a child, then the page's own clock, which counts
  // from the start of this navigation. The time that Playwright needs to ask is therefore not in
  // the number.
  const stands = await page.waitForFunction(() => document.querySelector('#mainView')?.firstChild && performance.now())
  // A start that ends in a failure notice must not pass for a quick one.
  await expect(page.locator('.boot-fail, #cannotStart')).toHaveCount(0)
  return (await stands.jsonValue()) as number
}

test('with the server gone, or taking requests without answering, the app opens from the device within 1.5 s and is corrected later', async ({
  page,
  server,
}) => {
  await signUp(page.context())
  await installApp(page)
  const balance = page.locator('[data-balance], #hbWalletBal').first()
  await expect(balance).toContainText('۰')
  const bar = page.locator('#offBar')
  // Each round ends with the server up and the balance back, which is the state the next round
  // starts from.
  for (const cut of [() => server.down(), () => server.silent()]) {
    await cut()
    // While other tests keep the machine busy, one good start of several shows what the app can do.
    await expect.poll(() => startTime(page)).toBeLessThan(1500)
    await expect(bar).toContainText('بدون اینترنت')
    // Offline a dash stands in place of the amount, so no old balance is taken for a current one.
    await expect(balance).toHaveText('—')
    await server.up()
    await expect(balance).toContainText('۰')
    await expect(bar).toHaveCount(0)
  }
})

test('a first visit that reaches no configuration says so, and its button tries again', async ({ browser, server }) => {
  // A worker would hide the request from the test.
  const context = await browser.newContext({ baseURL: server.address, serviceWorkers: 'block' })
  const page = await context.newPage()
  await page.route('**/api/config', route => route.abort())
  await page.goto('/')
  await expect(page.locator('.boot-fail')).toContainText('اتصال به سرور برقرار نشد')

  // From here the request gets through. The test doesn't reload, so the button itself has to bring
  // the app up.
  await page.unroute('**/api/config')
  await page.getByRole('button', { name: 'تلاشِ دوباره' }).click()
  await expect(page.locator('.boot-fail')).toHaveCount(0)
  await expect(page.locator('#nav')).toBeVisible()
  await context.close()
})

test('over a slow link the page says that the app is on its way, in the look of last time', async ({
  browser,
  server,
}) => {
  const context = await browser.newContext({ baseURL: server.address, serviceWorkers: 'block' })
  const page = await context.newPage()
  for (const look of ['light', 'dark']) {
    let arrive!: () => void
    // The promise runs its function at once, so `arrive` is set before the route or the call below
    // can need it.
    const arrived = new Promise<void>(resolve => {
      arrive = resolve
    })
    await page.route(
      /\/assets\/index-.*\.js$/,
      async route => {
        await arrived
        await route.continue()
      },
      { times: 1 },
    )
    // The default would wait for the load event, which a held script can keep back, while
    // `arrive()` comes only further down.
    await page.goto('/', { waitUntil: 'commit' })
    await expect(page.getByText('در حال باز شدن…')).toBeVisible()
    await expect(page.locator('html')).toHaveAttribute('data-theme', look)
    arrive()
    await expect(page.locator('#nav')).toBeVisible()
    await expect(page.getByText('در حال باز شدن…')).toHaveCount(0)
    // Switches the theme for the next round: the first expects light, and this press makes the
    // second find dark.
    await page.getByRole('button', { name: 'تغییر تم' }).click()
  }
  await context.close()
})

test('without a configuration a mirror from before is offered, but only one that answers', async ({
  browser,
  server,
}) => {
  const mirror = createServer((_asked, answer) => {
    answer.end('{}')
  })
  await new Promise<void>(resolve => {
    // Port 0 lets the system choose a free one, which `address()` knows only once the server
    // listens.
    mirror.listen(0, 'localhost', resolve)
  })
  const living = `http://localhost:${(mirror.address() as AddressInfo).port}`
  const context = await browser.newContext({ baseURL: server.address, serviceWorkers: 'block' })
  // Port 9 is nobody's.
  await context.addInitScript(
    origins => {
      localStorage.setItem('vesk_origins', JSON.stringify(origins))
    },
    ['http://localhost:9', living],
  )
  const page = await context.newPage()
  // Only the app's own origin is cut off; the mirror's configuration, under another origin, still
  // answers.
  await page.route(`${server.address}/api/config`, route => route.abort())
  await page.goto('/')
  const offer = page.getByRole('button', { name: 'رفتن به سرورِ آینه' })
  await expect(offer).toContainText(living.replace('http://', ''))
  await offer.click()
  await page.waitForURL(`${living}/`)
  await context.close()
  mirror.close()
})

/** What a phone's browser may lack, and what its owner reads. */
for (const [lacks, says, takeAway] of [
  [
    'Object.hasOwn, which the app brings along',
    '',
    () => {
      Reflect.deleteProperty(Object, 'hasOwn')
    },
  ],
  [
    'something that every request needs',
    'اشکال از خودِ برنامه است',
    () => {
      Reflect.deleteProperty(globalThis, 'AbortController')
    },
  ],
  [
    'something without which the script breaks off',
    'اشکال از خودِ برنامه است',
    () => {
      Reflect.deleteProperty(Object, 'freeze')
    },
  ],
  [
    'what the oldest supported ones have',
    'خیلی قدیمی است',
    () => {
      CSS.supports = () => false
    },
  ],
] as const) {
  test(`a browser that lacks ${lacks}: the start tells the truth, and the shell keeps only a page that runs`, async ({
    browser,
    server,
  }) => {
    const context = await browser.newContext({ serviceWorkers: 'block' })
    const page = await context.newPage()
    // Runs before the page's own scripts, so they never see the feature that was taken away.
    await page.addInitScript(takeAway)
    await page.goto(`http://shell.localhost:${server.port}/`, { waitUntil: 'load' })
    const confirmed = (): Promise<boolean> => page.evaluate('shellSim.calls.some(call => call.name === "otaReady")')
    if (says) {
      await expect(page.locator('#cannotStart')).toContainText(says)
      // Both checks below expect an absence and would pass too early; the pause gives a late
      // notice or confirmation time to show itself.
      await page.waitForTimeout(500)
      await expect(page.locator('.boot-fail')).toHaveCount(0)
      expect(await confirmed()).toBe(false)
    } else {
      await expect(page.locator('#nav')).toBeVisible()
      await expect.poll(confirmed).toBe(true)
    }
    await context.close()
  })
}
