/*
 * Drives the chat list in real browser pages against a running server: a message arriving, an
 * outage, an ended login, archiving by swipe, the row menu and making a group. Journeys with two
 * people open a reader for each, tie them through chatOf and find the row by the chat's id, which
 * is the same in both pages. Words are sent through the page's own app object and not through the
 * composer. The steps of a journey build on one another, so moving one changes what the later
 * expectations prove.
 */
import type { Locator, Page } from '@playwright/test'
import type { App } from '../src/core/app'
import type { S } from '../src/core/state'
import { expect, test } from './helpers/journey'
import { chatOf, reader } from './helpers/people'

declare const vesk: { app: App; S: typeof S; enterChatArea(): void }

/**
 * The callback runs in the browser and can't close over the test's variables, so id and text go in
 * as one serialized tuple. The chat must already be in that page's S.chats, because the lookup is
 * asserted and not checked. evaluate awaits the promise of e2eeSendText, so the caller goes on
 * once the sending has settled.
 */
const say = (page: Page, chat: number, words: string): Promise<boolean> =>
  page.evaluate(
    ([id, text]) =>
      vesk.app.e2eeSendText(
        vesk.S.chats.find(one => one.id === id)!,
        text,
      ),
    [chat, words] as const,
  )

test('a message comes into the list and its sender sees it arrive; who writes shows @plain', async ({
  browser,
  server,
}) => {
  const [ann, ben] = [await reader(browser, server), await reader(browser, server)]
  const chat = await chatOf(ann, ben)
  const row = (page: Page) => page.locator(`[data-chat="${chat}"]`)
  await say(ann.page, chat, 'فردا می‌آیی؟')
  await expect(row(ben.page)).toContainText('فردا می‌آیی؟')
  // Counts are shown in Persian digits, so a Latin 1 wouldn't match.
  await expect(row(ben.page).locator('.badge')).toHaveText('۱')
  await expect(ben.page.locator('.ia-notif.show')).toContainText('فردا می‌آیی؟')
  await expect(row(ben.page).locator('.online'), 'they have only just met').toBeVisible()
  // Ben has not opened the chat, so the double tick stands for arrival and needs no reading.
  await expect(row(ann.page).locator('.ticks use')).toHaveAttribute('href', '#i-check-check')

  await row(ann.page).hover()
  // The button stays down while the typing notice changes the row. Released on the changed row, it
  // must still count as a tap and open the chat.
  await ann.page.mouse.down()
  await ben.page.evaluate(id => {
    vesk.S.socket!.emit('typing', { chat_id: id })
  }, chat)
  await expect(row(ann.page)).toContainText('در حال نوشتن')
  await ann.page.mouse.up()
  await expect(ann.page.locator('#msgInput'), 'the row has changed under the tap').toBeVisible()
  await ann.page.goBack()
  await ben.page.reload()
  await expect(row(ann.page).locator('.online')).toBeVisible()
  // Closing the whole context ends Ben's connection for good, unlike the reload before it, after
  // which he was still shown as online.
  await ben.page.context().close()
  await expect(row(ann.page).locator('.online')).toHaveCount(0)
})

test('an outage shows, ends, and what was missed comes after it', async ({ browser, server }) => {
  const [ann, ben] = [await reader(browser, server), await reader(browser, server)]
  const chat = await chatOf(ann, ben)
  await say(ann.page, chat, 'یک')
  const [strip, row] = [ben.page.locator('.conn-bar'), ben.page.locator(`[data-chat="${chat}"]`)]
  await expect(row).toContainText('یک')

  // Offline comes first, so that no reconnection can succeed. It need not end a WebSocket that is
  // already open, so the engine under the socket is closed by hand and the client notices at once.
  await ben.page.context().setOffline(true)
  await ben.page.evaluate(() => {
    vesk.S.socket!.io.engine.close()
  })
  await expect(strip).toContainText('بدون اینترنت')
  await say(ann.page, chat, 'دو')
  // This refresh can't reach the server: the list has to keep its old row and tell its age, not go
  // empty.
  await ben.page.evaluate(() => vesk.app.refreshChats())
  await expect(ben.page.locator('#chatsAge')).toContainText('آخرین به‌روزرسانی')
  await expect(row).toContainText('یک')

  // The end of a shorter one isn't told, for nobody has noticed it.
  await ben.page.waitForTimeout(1000)
  await ben.page.context().setOffline(false)
  await expect(strip).toContainText('اتصال برقرار شد')
  await expect(strip).toHaveCount(0)
  await expect(row).toContainText('دو')
  // The age goes away again once the list is up to date.
  await expect(ben.page.locator('#chatsAge')).toBeEmpty()
})

test('an ended login leaves the link, and the page comes up signed out', async ({ browser, server }) => {
  const ann = await reader(browser, server)
  // The same cookies in a second context are the same login. Logging out there ends it on the
  // server while Ann's page has done nothing itself.
  const cookies = await ann.page.context().cookies()
  const elsewhere = await browser.newContext({ baseURL: server.address })
  await elsewhere.addCookies(cookies)
  await elsewhere.request.post('/api/logout')
  // The page loads again in between.
  await ann.page.waitForFunction(() => typeof vesk === 'object' && vesk.S.guest)
})

/** One finger from the middle of the row towards the lines' beginning. */
async function swipe(page: Page, row: Locator): Promise<void> {
  // Playwright's touchscreen offers a tap but no drag, so raw touch events go through the DevTools
  // protocol, which ties this to Chromium.
  const tools = await page.context().newCDPSession(page)
  // The finger starts a third of the way in from the left edge, at half height. In a row 360 wide
  // at x 0 it goes down at 120 and, after the last move of 180, ends at 300. A row that isn't
  // visible has no box and fails here.
  const { x, y, width, height } = (await row.boundingBox())!
  const touch = (type: string, by?: number): Promise<unknown> =>
    tools.send('Input.dispatchTouchEvent', {
      type: type as 'touchStart',
      touchPoints: by === undefined ? [] : [{ x: x + width / 3 + by, y: y + height / 2 }],
    })
  // The 0 has to be given: without a second argument the list of points is empty, which is the
  // form that touchEnd needs.
  await touch('touchStart', 0)
  for (const by of [20, 60, 120, 180]) await touch('touchMove', by)
  await touch('touchEnd')
  await tools.detach()
}

test('a swipe archives once, a second one before it has landed does nothing, and a tap undoes it', async ({
  browser,
  server,
}) => {
  const [ann, ben] = [await reader(browser, server, { hasTouch: true }), await reader(browser, server)]
  const chat = await chatOf(ann, ben)
  const { page } = ann
  const row = page.locator(`#chatList [data-chat="${chat}"]`)
  const asked: unknown[] = []
  page.on('request', request => {
    if (request.url().endsWith('/archive')) asked.push(request.postDataJSON())
  })
  // Holding the first answer for three seconds leaves room for the second swipe while the first is
  // still pending. It must be in place before the first swipe.
  await page.request.post('/_control/mishaps', {
    data: { path: `/api/chats/${chat}/archive`, kind: 'delay', ms: 3000, times: 1 },
  })
  await swipe(page, row)
  await expect(page.locator('.archive-strip')).toHaveCount(0)
  await swipe(page, row)
  await expect(row).toHaveCount(0)
  await page.getByText('بایگانی شد').tap()
  await expect(row).toBeVisible()
  // A second swipe that had reached the server would stand here as a third entry. The order shows
  // that the tap on the notice took the archiving back.
  expect(asked).toEqual([{ archived: true }, { archived: false }])
  expect(await page.evaluate(() => vesk.S.activeChat)).toBeNull()
})

test("without a network a chat's menu says so; a double tap makes one group, whose maker leaves it again by the keyboard", async ({
  browser,
  server,
}) => {
  const [ann, ben] = [await reader(browser, server), await reader(browser, server)]
  const chat = await chatOf(ann, ben)
  const { page } = ann
  const notice = page.locator('.toast')
  await page.context().setOffline(true)
  await page.locator(`#chatList [data-chat="${chat}"]`).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'سنجاق گفتگو' }).click()
  await expect(notice).toHaveText('اتصال به سرور برقرار نشد')
  await page.context().setOffline(false)

  await page.getByRole('button', { name: 'گفتگوی جدید' }).dblclick()
  await page.getByRole('button', { name: 'گروه جدید' }).click()
  await page.getByLabel('نام', { exact: true }).fill('کوهنوردی')
  // The second click of the pair must not make a second group; the count of rows with this name
  // checks it further down.
  await page.getByRole('button', { name: 'ایجاد' }).dblclick()
  await expect(page.getByRole('dialog', { name: 'لینک دعوت کوهنوردی' }).locator('input')).toHaveValue(/#join=/)
  await expect(page.locator('#chatView')).toHaveClass(/open/)
  await page.keyboard.press('Escape')
  await page.locator('#chBack').click()
  const made = page.locator('#chatList .chat-row', { hasText: 'کوهنوردی' })
  await expect(made).toHaveCount(1)

  await made.focus()
  await page.keyboard.press('Shift+F10')
  await page.waitForTimeout(500)
  // ArrowUp in the freshly opened menu has to land on the entry for leaving, so this depends on
  // the order of the menu's entries.
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Enter')
  await page.getByRole('dialog', { name: 'ترک گروه' }).getByRole('button', { name: 'خروج' }).press('Enter')
  await expect(notice).toHaveText('گروه حذف شد — عضوِ دیگری نداشت')
  await expect(made).toHaveCount(0)
})
