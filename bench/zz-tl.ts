/*
 * Loads the page once over a narrowed line and prints when the first button of the home switch
 * showed, then a table of what was fetched. The slowdown has to be set before the page is opened,
 * or the start would run at full speed.
 */
import { chromium } from '@playwright/test'
import { CHROMIUM } from '../tests/helpers/chromium'
import { narrowLine } from '../tests/helpers/narrow-line'
import { OwnServer } from '../tests/helpers/server'
const server = await OwnServer.start(process.argv[2]!)
const line = await narrowLine(server.port, 400)
const browser = await chromium.launch({ executablePath: CHROMIUM })
const context = await browser.newContext({ baseURL: line.address, viewport: { width: 390, height: 844 } }), page = await context.newPage()
if (process.argv[3]) await (await context.newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate: +process.argv[3] })
// Goes on as soon as the answer begins, so the wait below isn't held up by the load event.
await page.goto('/', { waitUntil: 'commit' })
await page.locator('#mainView .home-switch').getByRole('button').first().waitFor()
console.log(JSON.stringify(await page.evaluate(() => ({ home: performance.now(), fcp: performance.getEntriesByName('first-contentful-paint')[0]?.startTime }))))
// The browser lists a request only once it has ended, so late ones get six more seconds.
await page.waitForTimeout(6000)
console.log(await page.evaluate(() => performance.getEntriesByType('resource').map((r: any) => `${r.startTime.toFixed(0).padStart(6)} ${r.responseEnd.toFixed(0).padStart(6)} ${r.transferSize.toString().padStart(7)} ${r.name.replace(location.origin, '')}`).join('\n')))
await browser.close(); await server.end(); process.exit()
