import { chromium } from '@playwright/test'
import { buildPage } from '../scripts/build'
import { CHROMIUM } from '../tests/helpers/chromium'
import { chatOf, reader } from '../tests/helpers/people'
import { OwnServer } from '../tests/helpers/server'
import type { App } from '../src/core/app'
import type { S } from '../src/core/state'

declare const vesk: { app: App; S: typeof S }

const WORDS = 'کلید زیرِ گلدان است'
const ANSWER = 'گرفتم'

/**
 * Packets vanish without an answer: seconds from the tap on the icon until the app stands there, its list can be read,
 * a stored chat can be read and an answer waits in the queue. `slower` is how many times the processor is slowed down.
 */
export async function silentServer(out: string, slower = 1): Promise<number> {
  const trial = `${out}-trial`
  buildPage(trial, 'trial')
  const server = await OwnServer.start(trial)
  const browser = await chromium.launch({ executablePath: CHROMIUM })
  try {
    const [one, other] = [
      await reader(browser, server, { viewport: { width: 390, height: 844 } }),
      await reader(browser, server),
    ]
    const chat = await chatOf(other, one)
    for (const words of ['سلام', WORDS]) {
      await other.page.evaluate(
        ([id, text]) =>
          vesk.app.e2eeSendText(
            vesk.S.chats.find(known => known.id === id)!,
            text,
          ),
        [chat, words] as const,
      )
    }
    await one.page.locator(`[data-chat="${chat}"]`).click()
    await one.page.locator('#messages', { hasText: WORDS }).waitFor()
    // The copies are written a moment later.
    await one.page.waitForTimeout(2000)
    await one.page.close()

    await server.silent()
    const page = await one.context.newPage()
    await (await one.context.newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate: slower })
    const began = performance.now()
    await page.goto('/', { waitUntil: 'commit' })
    await page.locator('#nav [data-tab="chat"]').click()
    await page.locator(`[data-chat="${chat}"]`, { hasText: WORDS }).click()
    await page.locator('#messages', { hasText: WORDS }).waitFor()
    await page.locator('#msgInput').fill(ANSWER)
    await page.locator('#sendBtn').click()
    await page.waitForFunction(
      async text => (await vesk.app.outboxAll()).some(({ preview }) => preview === text),
      ANSWER,
    )
    return (performance.now() - began) / 1000
  } finally {
    await browser.close()
    await server.end()
  }
}
