/*
 * Counts the bytes that cross one person's line during a talk of 15 texts, while their list holds
 * 1,000 groups. Only that person's browser goes through the counted line; the other one reaches
 * the server directly. The groups, the start and the opening of the chat all come before the first
 * reading of the counter, so the difference leaves them out.
 */
import { chromium } from '@playwright/test'
import { buildPage } from '../scripts/build'
import { CHROMIUM } from '../tests/helpers/chromium'
import { narrowLine } from '../tests/helpers/narrow-line'
import { chatOf, reader, ready } from '../tests/helpers/people'
import { OwnServer } from '../tests/helpers/server'
import type { App } from '../src/core/app'

const CHATS = 1000
const TEXTS = 15
const QUICK_KBPS = 1_000_000

declare const vesk: { app: App }

/** What a short talk costs somebody with many chats: all that goes over their line, in kB. */
export async function talkCost(out: string): Promise<number> {
  const trial = `${out}-trial`
  buildPage(trial, 'trial')
  const server = await OwnServer.start(trial)
  const line = await narrowLine(server.port, QUICK_KBPS, 0)
  const browser = await chromium.launch({ executablePath: CHROMIUM })
  try {
    const [one, other] = [await reader(browser, server, { baseURL: line.address }), await reader(browser, server)]
    // An open page would follow them all.
    await one.page.goto('about:blank')
    for (let made = 0; made < CHATS; made++)
      await one.context.request.post('/api/chats', { data: { type: 'group', title: `گروهِ شمارهٔ ${made}` } })
    await one.page.goto('/')
    await ready(one.page)
    await chatOf(one, other)
    const chat = await chatOf(other, one)
    for (const { page } of [one, other]) await page.evaluate(id => vesk.app.openChat(id), chat)
    // What follows the start and the opening has come by then.
    await one.page.waitForTimeout(10_000)
    const before = line.bytes()
    for (let said = 0; said < TEXTS; said++) {
      // The two take turns and `one` begins, so `one` writes 8 of the 15 texts and `other` writes
      // 7.
      const [from, to] = said % 2 ? [other, one] : [one, other]
      await from.page.locator('#msgInput').pressSequentially(`حرفِ ${said}`, { delay: 50 })
      await from.page.keyboard.press('Enter')
      // The next text waits until this one is shown on the other side, which keeps the turns in
      // order.
      await to.page.locator('.msg', { hasText: `حرفِ ${said}` }).waitFor()
      // What follows a text gets a second to cross, also after the last one, before the counter is
      // read again.
      await to.page.waitForTimeout(1000)
    }
    return (line.bytes() - before) / 1000
  } finally {
    line.close()
    await browser.close()
    await server.end()
  }
}
