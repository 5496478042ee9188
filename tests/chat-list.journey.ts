import type { Page } from '@playwright/test'
import type { App } from '../src/core/app'
import type { S } from '../src/core/state'
import { expect, test } from './helpers/journey'
import { chatOf, reader } from './helpers/people'

declare const vesk: { app: App; S: typeof S; enterChatArea(): void }

const say = (page: Page, chat: number, words: string): Promise<boolean> => page.evaluate(([id, text]) =>
  vesk.app.e2eeSendText(vesk.S.chats.find(one => one.id === id)!, text), [chat, words] as const)

test('a message comes into the list and its sender sees it arrive; who writes shows', async ({ browser, server }) => {
  const [ann, ben] = [await reader(browser, server), await reader(browser, server)]
  const chat = await chatOf(ann, ben)
  const row = (page: Page) => page.locator(`[data-chat="${chat}"]`)
  await say(ann.page, chat, 'فردا میآیی؟')
  await expect(row(ben.page)).toContainText('فردا میآیی؟')
  await expect(row(ben.page).locator('.badge')).toHaveText('۱')
  await expect(ben.page.locator('.ia-notif.show')).toContainText('فردا میآیی؟')
  await expect(row(ann.page).locator('.ticks use')).toHaveAttribute('href', '#i-check-check')

  await ben.page.evaluate(id => { vesk.S.socket!.emit('typing', { chat_id: id }) }, chat)
  await ann.page.waitForFunction(id => vesk.S.typing.get(id)?.size === 1, chat)
  await ben.page.reload()
  await expect(row(ann.page).locator('.online')).toBeVisible()
  await ben.page.context().close()
  await expect(row(ann.page).locator('.online')).toHaveCount(0)
})

test('an outage shows, ends, and what was missed comes after it', async ({ browser, server }) => {
  const [ann, ben] = [await reader(browser, server), await reader(browser, server)]
  const chat = await chatOf(ann, ben)
  await say(ann.page, chat, 'یک')
  const [strip, row] = [ben.page.locator('#connBar'), ben.page.locator(`[data-chat="${chat}"]`)]
  await expect(row).toContainText('یک')

  await ben.page.context().setOffline(true)
  await ben.page.evaluate(() => { vesk.S.socket!.io.engine.close() })
  await expect(strip).toContainText('اتصال قطع شد')
  await say(ann.page, chat, 'دو')
  await ben.page.evaluate(() => vesk.app.refreshChats())
  await expect(ben.page.locator('#chatsAge')).toContainText('آخرین بهروزرسانی')
  await expect(row).toContainText('یک')

  await ben.page.context().setOffline(false)
  await expect(strip).toContainText('اتصال برقرار شد')
  await expect(strip).toHaveCount(0)
  await expect(row).toContainText('دو')
  await expect(ben.page.locator('#chatsAge')).toBeEmpty()
})

test('an ended login leaves the link, and the page comes up signed out', async ({ browser, server }) => {
  const ann = await reader(browser, server)
  const cookies = await ann.page.context().cookies()
  const elsewhere = await browser.newContext({ baseURL: server.address })
  await elsewhere.addCookies(cookies)
  await elsewhere.request.post('/api/logout')
  await ann.page.waitForFunction(() => vesk.S.guest)
})
