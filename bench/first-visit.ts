import { chromium } from '@playwright/test'
import { CHROMIUM } from '../tests/helpers/chromium'
import { narrowLine } from '../tests/helpers/narrow-line'
import { OwnServer } from '../tests/helpers/server'

const KBPS = 400
const SLOWER = 4

/** On a throttled line and a slow phone, seconds from the tap on a link until there are words, and until the home can be used. */
export async function firstVisit(out: string): Promise<{ words: number; home: number }> {
  const server = await OwnServer.start(out)
  const line = await narrowLine(server.port, KBPS)
  const browser = await chromium.launch({ executablePath: CHROMIUM })
  try {
    const context = await browser.newContext({ baseURL: line.address, viewport: { width: 390, height: 844 } })
    const page = await context.newPage()
    await (await context.newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate: SLOWER })
    await page.goto('/', { waitUntil: 'commit' })
    await page.locator('#mainView .home-switch').getByRole('button').first().waitFor()
    return await page.evaluate(() => ({
      words: performance.getEntriesByName('first-contentful-paint')[0]!.startTime / 1000,
      home: performance.now() / 1000,
    }))
  } finally {
    line.close()
    await browser.close()
    await server.end()
  }
}
