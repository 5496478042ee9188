import type { Browser, Page } from '@playwright/test'
import type { App } from '../src/core/app'
import type { S } from '../src/core/state'
import { expect, test } from './helpers/journey'
import { signUp } from './helpers/people'
import type { OwnServer } from './helpers/server'
import { installApp } from './helpers/worker'

declare const vesk: { app: App; S: typeof S; enterChatArea(): void }

const ready = (page: Page): Promise<unknown> => page.waitForFunction(() => vesk.S.e2eeReady && vesk.S.socket?.connected)

/** Somebody new who looks at the chat list. */
async function reader(browser: Browser, server: OwnServer): Promise<{ page: Page; id: number }> {
  const context = await browser.newContext({ baseURL: server.address, permissions: ['notifications'] })
  const { id } = await signUp(context)
  const page = await context.newPage()
  // The card that offers the address book isn't what this is about.
  await page.addInitScript(() => localStorage.setItem('contacts_synced', '1'))
  await installApp(page)
  await ready(page)
  await page.evaluate(() => vesk.enterChatArea())
  return { page, id }
}

/** A private chat of two, as both of their lists show it. */
async function chatOf(one: { page: Page }, other: { page: Page; id: number }): Promise<number> {
  const answer = await one.page.request.post('/api/chats/private', { data: { user_id: other.id } })
  const { chat } = await answer.json() as { chat: { id: number } }
  await Promise.all([one, other].map(({ page }) => page.evaluate(() => vesk.app.refreshChats())))
  return chat.id
}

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
